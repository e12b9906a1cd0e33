#include "gl/context/QelGLHostState.h"

#include <GL/glew.h>

#include "gl/errors/QelGLDiagnostics.h"

namespace {

// What changes a picture when the host has left it on, and what a new context has on.
struct Switch {
    GLenum name;
    bool isUsual;
};
constexpr Switch kSwitches[] = {
    {GL_ALPHA_TEST, false},
    {GL_AUTO_NORMAL, false},
    {GL_BLEND, false},
    {GL_CLIP_PLANE0, false},
    {GL_CLIP_PLANE1, false},
    {GL_CLIP_PLANE2, false},
    {GL_CLIP_PLANE3, false},
    {GL_CLIP_PLANE4, false},
    {GL_CLIP_PLANE5, false},
    {GL_CLIP_PLANE0 + 6, false},
    {GL_CLIP_PLANE0 + 7, false},
    {GL_COLOR_LOGIC_OP, false},
    {GL_COLOR_MATERIAL, false},
    {GL_COLOR_SUM, false},
    {GL_CULL_FACE, false},
    {GL_DEPTH_CLAMP, false},
    {GL_DEPTH_TEST, false},
    {GL_DITHER, true},
    {GL_FOG, false},
    {GL_FRAGMENT_PROGRAM_ARB, false},
    {GL_FRAMEBUFFER_SRGB, false},
    {GL_INDEX_LOGIC_OP, false},
    {GL_LIGHT0, false},
    {GL_LIGHT1, false},
    {GL_LIGHT2, false},
    {GL_LIGHT3, false},
    {GL_LIGHT4, false},
    {GL_LIGHT5, false},
    {GL_LIGHT6, false},
    {GL_LIGHT7, false},
    {GL_LIGHTING, false},
    {GL_LINE_SMOOTH, false},
    {GL_LINE_STIPPLE, false},
    {GL_MULTISAMPLE, true},
    {GL_NORMALIZE, false},
    {GL_POINT_SMOOTH, false},
    {GL_POINT_SPRITE, false},
    {GL_POLYGON_OFFSET_FILL, false},
    {GL_POLYGON_OFFSET_LINE, false},
    {GL_POLYGON_OFFSET_POINT, false},
    {GL_POLYGON_SMOOTH, false},
    {GL_POLYGON_STIPPLE, false},
    {GL_PRIMITIVE_RESTART, false},
    {GL_PRIMITIVE_RESTART_FIXED_INDEX, false},
    {GL_RASTERIZER_DISCARD, false},
    {GL_RESCALE_NORMAL, false},
    {GL_SAMPLE_ALPHA_TO_COVERAGE, false},
    {GL_SAMPLE_ALPHA_TO_ONE, false},
    {GL_SAMPLE_COVERAGE, false},
    {GL_SAMPLE_MASK, false},
    {GL_STENCIL_TEST, false},
    {GL_TEXTURE_CUBE_MAP_SEAMLESS, false},
    {GL_VERTEX_PROGRAM_ARB, false},
    {GL_VERTEX_PROGRAM_POINT_SIZE, false},
    {GL_VERTEX_PROGRAM_TWO_SIDE, false},
};

constexpr GLenum kTextureTargets[] = {GL_TEXTURE_1D, GL_TEXTURE_2D, GL_TEXTURE_3D,
                                      GL_TEXTURE_CUBE_MAP, GL_TEXTURE_RECTANGLE_ARB};

constexpr GLenum kBlendSettings[] = {GL_BLEND_SRC_RGB,      GL_BLEND_DST_RGB,
                                     GL_BLEND_SRC_ALPHA,    GL_BLEND_DST_ALPHA,
                                     GL_BLEND_EQUATION_RGB, GL_BLEND_EQUATION_ALPHA};

int Get(GLenum name) {
    GLint value = 0;
    glGetIntegerv(name, &value);
    return value;
}

std::array<float, 16> GetMatrix(GLenum name) {
    std::array<float, 16> matrix;
    glGetFloatv(name, matrix.data());
    return matrix;
}

void Turn(GLenum name, bool on) { on ? glEnable(name) : glDisable(name); }

// An older driver doesn't know every switch.
void IgnoreErrors() {
    constexpr int kMostErrors = 16; // without a context there is always one more
    for (int i = 0; i < kMostErrors && glGetError() != GL_NO_ERROR; ++i) {
    }
}

bool HasSamplers() { return GLEW_VERSION_3_3 || GLEW_ARB_sampler_objects; }
bool HasPipelines() { return GLEW_VERSION_4_1 || GLEW_ARB_separate_shader_objects; }
bool HasVertexArrays() { return GLEW_VERSION_3_0 || GLEW_ARB_vertex_array_object; }
bool HasProvokingVertex() { return GLEW_VERSION_3_2 || GLEW_ARB_provoking_vertex; }
bool HasViewports() { return GLEW_VERSION_3_0 && GLEW_ARB_viewport_array; }
// The extension's functions have names of their own, and need others of version 3.
bool HasBufferBlending() {
    return GLEW_VERSION_4_0 || (GLEW_VERSION_3_0 && GLEW_ARB_draw_buffers_blend);
}
bool HasClipControl() { return GLEW_VERSION_4_5 || GLEW_ARB_clip_control; }

int GetProgram(GLenum target) {
    GLint name = 0;
    glGetProgramivARB(target, GL_PROGRAM_BINDING_ARB, &name);
    return name;
}

// ---- The settings of a new context, in the order of OpenGL's own stages

void SetUsualArrays() {
    for (const GLenum array :
         {GL_VERTEX_ARRAY, GL_NORMAL_ARRAY, GL_COLOR_ARRAY, GL_SECONDARY_COLOR_ARRAY,
          GL_INDEX_ARRAY, GL_EDGE_FLAG_ARRAY, GL_FOG_COORD_ARRAY})
        glDisableClientState(array);
    for (int unit = Get(GL_MAX_TEXTURE_COORDS) - 1; unit >= 0; --unit) { // the first stays active
        glClientActiveTexture(GL_TEXTURE0 + unit);
        glDisableClientState(GL_TEXTURE_COORD_ARRAY);
    }
    for (int attribute = Get(GL_MAX_VERTEX_ATTRIBS) - 1; attribute >= 0; --attribute)
        glDisableVertexAttribArray(attribute);
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
}

void SetUsualPixels() {
    glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
    glBindBuffer(GL_PIXEL_UNPACK_BUFFER, 0);
    for (const GLenum name :
         {GL_PACK_SWAP_BYTES, GL_PACK_LSB_FIRST, GL_PACK_ROW_LENGTH, GL_PACK_IMAGE_HEIGHT,
          GL_PACK_SKIP_ROWS, GL_PACK_SKIP_PIXELS, GL_PACK_SKIP_IMAGES, GL_UNPACK_SWAP_BYTES,
          GL_UNPACK_LSB_FIRST, GL_UNPACK_ROW_LENGTH, GL_UNPACK_IMAGE_HEIGHT, GL_UNPACK_SKIP_ROWS,
          GL_UNPACK_SKIP_PIXELS, GL_UNPACK_SKIP_IMAGES})
        glPixelStorei(name, 0);
    if (GLEW_MESA_pack_invert) glPixelStorei(GL_PACK_INVERT_MESA, GL_FALSE);
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    for (const GLenum scale :
         {GL_RED_SCALE, GL_GREEN_SCALE, GL_BLUE_SCALE, GL_ALPHA_SCALE, GL_DEPTH_SCALE})
        glPixelTransferf(scale, 1);
    for (const GLenum bias : {GL_RED_BIAS, GL_GREEN_BIAS, GL_BLUE_BIAS, GL_ALPHA_BIAS,
                              GL_DEPTH_BIAS, GL_MAP_COLOR, GL_MAP_STENCIL})
        glPixelTransferf(bias, 0);
    glPixelZoom(1, 1);
    if (GLEW_VERSION_3_0) glClampColor(GL_CLAMP_READ_COLOR, GL_FIXED_ONLY);
}

void SetUsualShapes() {
    glFrontFace(GL_CCW);
    glCullFace(GL_BACK);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glPolygonOffset(0, 0);
    glShadeModel(GL_SMOOTH);
    if (HasProvokingVertex()) glProvokingVertex(GL_LAST_VERTEX_CONVENTION);
    glLineWidth(1);
    glPointSize(1);
    constexpr float kSameFromAfar[] = {1, 0, 0};
    glPointParameterfv(GL_POINT_DISTANCE_ATTENUATION, kSameFromAfar);
    glPointParameterf(GL_POINT_SIZE_MIN, 0);
    glPointParameterf(GL_POINT_FADE_THRESHOLD_SIZE, 1);
    glPointParameteri(GL_POINT_SPRITE_COORD_ORIGIN, GL_UPPER_LEFT);
}

void SetUsualLight() {
    constexpr float kBlack[] = {0, 0, 0, 1}, kDark[] = {0.2f, 0.2f, 0.2f, 1},
                    kLight[] = {0.8f, 0.8f, 0.8f, 1};
    glLightModelfv(GL_LIGHT_MODEL_AMBIENT, kDark);
    for (const GLenum choice : {GL_LIGHT_MODEL_LOCAL_VIEWER, GL_LIGHT_MODEL_TWO_SIDE})
        glLightModeli(choice, 0);
    glLightModeli(GL_LIGHT_MODEL_COLOR_CONTROL, GL_SINGLE_COLOR);
    glColorMaterial(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE);
    glMaterialfv(GL_FRONT_AND_BACK, GL_AMBIENT, kDark);
    glMaterialfv(GL_FRONT_AND_BACK, GL_DIFFUSE, kLight);
    glMaterialfv(GL_FRONT_AND_BACK, GL_SPECULAR, kBlack);
    glMaterialfv(GL_FRONT_AND_BACK, GL_EMISSION, kBlack);
    glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, 0);
    glColor4f(1, 1, 1, 1);
    glSecondaryColor3f(0, 0, 0);
    glNormal3f(0, 0, 1);
    if (!GLEW_VERSION_3_0) return;
    glClampColor(GL_CLAMP_VERTEX_COLOR, GL_TRUE);
    glClampColor(GL_CLAMP_FRAGMENT_COLOR, GL_FIXED_ONLY);
}

void SetUsualTexturing() {
    const int units = Get(GL_MAX_TEXTURE_IMAGE_UNITS), fixedUnits = Get(GL_MAX_TEXTURE_COORDS);
    for (int unit = units - 1; unit >= 0; --unit) { // the first stays active
        glActiveTexture(GL_TEXTURE0 + unit);
        for (const GLenum target : kTextureTargets)
            glBindTexture(target, 0);
        if (HasSamplers()) glBindSampler(unit, 0);
        if (unit >= fixedUnits) continue;
        for (const GLenum target : kTextureTargets)
            glDisable(target);
        for (const GLenum made :
             {GL_TEXTURE_GEN_S, GL_TEXTURE_GEN_T, GL_TEXTURE_GEN_R, GL_TEXTURE_GEN_Q})
            glDisable(made);
        glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
        glTexEnvf(GL_TEXTURE_FILTER_CONTROL, GL_TEXTURE_LOD_BIAS, 0);
        glTexEnvi(GL_POINT_SPRITE, GL_COORD_REPLACE, GL_FALSE);
        glMatrixMode(GL_TEXTURE);
        glLoadIdentity();
    }
}

void SetUsualPixelTests() {
    glAlphaFunc(GL_ALWAYS, 0);
    glDepthFunc(GL_LESS);
    glDepthMask(GL_TRUE);
    glDepthRange(0, 1);
    glStencilMask(~0u);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glBlendFunc(GL_ONE, GL_ZERO);
    glBlendEquation(GL_FUNC_ADD);
    glBlendColor(0, 0, 0, 0);
    // What is copied out of the picture is what was drawn.
    glReadBuffer(static_cast<GLenum>(Get(GL_DRAW_BUFFER)));
}

// What the engine counts on.
void SetUsualState() {
    for (const Switch& usual : kSwitches)
        Turn(usual.name, usual.isUsual);
    SetUsualArrays();
    SetUsualPixels();
    SetUsualShapes();
    SetUsualLight();
    SetUsualTexturing();
    SetUsualPixelTests();
    for (const GLenum matrix : {GL_PROJECTION, GL_MODELVIEW}) {
        glMatrixMode(matrix);
        glLoadIdentity();
    }
    if (HasClipControl()) glClipControl(GL_LOWER_LEFT, GL_NEGATIVE_ONE_TO_ONE);
    if (HasPipelines()) glBindProgramPipeline(0);
    glUseProgram(0);
    IgnoreErrors();
}

} // namespace

QelGLHostState::Scissors::Scissors() {
    if (!HasViewports()) return;
    fScissors.resize(size_t(Get(GL_MAX_VIEWPORTS)));
    for (GLuint viewport = 0; viewport < fScissors.size(); ++viewport) {
        fScissors[viewport].isOn = glIsEnabledi(GL_SCISSOR_TEST, viewport);
        glGetIntegeri_v(GL_SCISSOR_BOX, viewport, fScissors[viewport].box.data());
    }
}

QelGLHostState::Scissors::~Scissors() {
    for (GLuint viewport = 0; viewport < fScissors.size(); ++viewport) {
        const auto& [isOn, box] = fScissors[viewport];
        isOn ? glEnablei(GL_SCISSOR_TEST, viewport) : glDisablei(GL_SCISSOR_TEST, viewport);
        glScissorIndexedv(viewport, box.data());
    }
}

QelGLHostState::QelGLHostState() {
    IgnoreErrors(); // they are the host's
    glBindFramebuffer(GL_READ_FRAMEBUFFER, Framebuffer());
    fRenderbuffer = Get(GL_RENDERBUFFER_BINDING);
    fArrayBuffer = Get(GL_ARRAY_BUFFER_BINDING);
    if (HasVertexArrays()) {
        fVertexArray = Get(GL_VERTEX_ARRAY_BINDING);
        glBindVertexArray(0); // whose settings are saved below
    }
    fProgram = Get(GL_CURRENT_PROGRAM);
    if (HasPipelines()) fPipeline = Get(GL_PROGRAM_PIPELINE_BINDING);
    fVertexProgram = GetProgram(GL_VERTEX_PROGRAM_ARB);
    fFragmentProgram = GetProgram(GL_FRAGMENT_PROGRAM_ARB);
    if (HasClipControl()) {
        fClipOrigin = Get(GL_CLIP_ORIGIN);
        fClipDepth = Get(GL_CLIP_DEPTH_MODE);
    }
    for (const Switch& one : kSwitches)
        fSwitches.push_back(glIsEnabled(one.name));
    if (HasProvokingVertex()) fProvokingVertex = Get(GL_PROVOKING_VERTEX);
    fMatrixMode = Get(GL_MATRIX_MODE);
    fProjection = GetMatrix(GL_PROJECTION_MATRIX);
    fModelView = GetMatrix(GL_MODELVIEW_MATRIX);
    glGetFloatv(GL_CURRENT_COLOR, fColor.data());
    glGetFloatv(GL_CURRENT_SECONDARY_COLOR, fSecondaryColor.data());
    glGetFloatv(GL_CURRENT_NORMAL, fNormal.data());
    SaveUnits();
    SaveBuffers();

    glPushAttrib(GL_ALL_ATTRIB_BITS);
    glPushClientAttrib(GL_CLIENT_ALL_ATTRIB_BITS);
    SetUsualState();
}

QelGLHostState::~QelGLHostState() {
    QelGLErrorCheckpoint();
    // Which buffers are drawn into and read from is a setting of the framebuffer. It has to go back
    // to the host's, and must not reach the engine's.
    glBindFramebuffer(GL_FRAMEBUFFER, Framebuffer());
    if (HasVertexArrays()) glBindVertexArray(0);
    glPopClientAttrib();
    glPopAttrib();

    // Mesa's stack forgets what vertices take over.
    glColor4fv(fColor.data());
    glSecondaryColor3fv(fSecondaryColor.data());
    glNormal3fv(fNormal.data());
    RestoreUnits();
    glMatrixMode(GL_PROJECTION);
    glLoadMatrixf(fProjection.data());
    glMatrixMode(GL_MODELVIEW);
    glLoadMatrixf(fModelView.data());
    glMatrixMode(static_cast<GLenum>(fMatrixMode));
    for (size_t i = 0; i < fSwitches.size(); ++i)
        Turn(kSwitches[i].name, fSwitches[i]);
    if (HasProvokingVertex()) glProvokingVertex(static_cast<GLenum>(fProvokingVertex));
    RestoreBuffers();
    if (HasClipControl())
        glClipControl(static_cast<GLenum>(fClipOrigin), static_cast<GLenum>(fClipDepth));
    glBindProgramARB(GL_VERTEX_PROGRAM_ARB, static_cast<GLuint>(fVertexProgram));
    glBindProgramARB(GL_FRAGMENT_PROGRAM_ARB, static_cast<GLuint>(fFragmentProgram));
    if (HasPipelines()) glBindProgramPipeline(static_cast<GLuint>(fPipeline));
    glUseProgram(static_cast<GLuint>(fProgram));
    if (HasVertexArrays()) glBindVertexArray(static_cast<GLuint>(fVertexArray));
    glBindBuffer(GL_ARRAY_BUFFER, static_cast<GLuint>(fArrayBuffer));
    glBindRenderbuffer(GL_RENDERBUFFER, static_cast<GLuint>(fRenderbuffer));
    IgnoreErrors();
}

void QelGLHostState::SaveUnits() {
    fActiveUnit = Get(GL_ACTIVE_TEXTURE);
    const int units = Get(GL_MAX_TEXTURE_IMAGE_UNITS), fixedUnits = Get(GL_MAX_TEXTURE_COORDS);
    for (int unit = 0; unit < units; ++unit) {
        glActiveTexture(GL_TEXTURE0 + unit);
        if (HasSamplers()) fSamplers.push_back(Get(GL_SAMPLER_BINDING));
        if (unit >= fixedUnits) continue;
        fTextureMatrices.push_back(GetMatrix(GL_TEXTURE_MATRIX));
        glGetFloatv(GL_CURRENT_TEXTURE_COORDS, fTextureCoordinates.emplace_back().data());
        glGetTexEnvfv(GL_TEXTURE_FILTER_CONTROL, GL_TEXTURE_LOD_BIAS, &fLevelBiases.emplace_back());
    }
    glActiveTexture(static_cast<GLenum>(fActiveUnit));
}

void QelGLHostState::RestoreUnits() const {
    for (size_t unit = 0; unit < fSamplers.size(); ++unit)
        glBindSampler(GLuint(unit), static_cast<GLuint>(fSamplers[unit]));
    glMatrixMode(GL_TEXTURE);
    for (size_t unit = 0; unit < fTextureMatrices.size(); ++unit) {
        glActiveTexture(GLenum(GL_TEXTURE0 + unit));
        glLoadMatrixf(fTextureMatrices[unit].data());
        glMultiTexCoord4fv(GLenum(GL_TEXTURE0 + unit), fTextureCoordinates[unit].data());
        glTexEnvf(GL_TEXTURE_FILTER_CONTROL, GL_TEXTURE_LOD_BIAS, fLevelBiases[unit]);
    }
    glActiveTexture(static_cast<GLenum>(fActiveUnit));
}

void QelGLHostState::SaveBuffers() {
    const int buffers = HasBufferBlending() ? Get(GL_MAX_DRAW_BUFFERS) : 0;
    for (GLuint buffer = 0; buffer < GLuint(buffers); ++buffer) {
        Blending& blending = fBlending.emplace_back();
        blending.isOn = glIsEnabledi(GL_BLEND, buffer);
        for (size_t i = 0; i < std::size(kBlendSettings); ++i)
            glGetIntegeri_v(kBlendSettings[i], buffer, &blending.settings[i]);
    }
}

void QelGLHostState::RestoreBuffers() const {
    const auto setFunction = GLEW_VERSION_4_0 ? glBlendFuncSeparatei : glBlendFuncSeparateiARB;
    const auto setEquation =
        GLEW_VERSION_4_0 ? glBlendEquationSeparatei : glBlendEquationSeparateiARB;
    for (GLuint buffer = 0; buffer < fBlending.size(); ++buffer) {
        const auto& [isOn, settings] = fBlending[buffer];
        const auto at = [&settings = settings](int i) { return static_cast<GLenum>(settings[i]); };
        isOn ? glEnablei(GL_BLEND, buffer) : glDisablei(GL_BLEND, buffer);
        setFunction(buffer, at(0), at(1), at(2), at(3));
        setEquation(buffer, at(4), at(5));
    }
}
