// The host lends its own OpenGL context, in whatever state it is.
#include <GL/glew.h>

#include <map>

#include "tests/base/LogCapture.h"
#include "tests/engine/HostWindow.h"
#include "tests/gl/volume/FormulaVolume.h"

namespace {

// ---- All that OpenGL tells about its state

using State = std::map<std::string, std::vector<float>>;

struct Query {
    GLenum name;
    int count;
};
constexpr Query kValues[] = {{GL_ACTIVE_TEXTURE, 1},
                             {GL_ALPHA_TEST_FUNC, 1},
                             {GL_ALPHA_TEST_REF, 1},
                             {GL_ALPHA_BIAS, 1},
                             {GL_ALPHA_SCALE, 1},
                             {GL_ARRAY_BUFFER_BINDING, 1},
                             {GL_ATTRIB_STACK_DEPTH, 1},
                             {GL_BLEND_COLOR, 4},
                             {GL_BLEND_DST_ALPHA, 1},
                             {GL_BLEND_DST_RGB, 1},
                             {GL_BLEND_EQUATION_ALPHA, 1},
                             {GL_BLEND_EQUATION_RGB, 1},
                             {GL_BLEND_SRC_ALPHA, 1},
                             {GL_BLEND_SRC_RGB, 1},
                             {GL_CLAMP_FRAGMENT_COLOR, 1},
                             {GL_CLAMP_READ_COLOR, 1},
                             {GL_CLAMP_VERTEX_COLOR, 1},
                             {GL_CLIENT_ACTIVE_TEXTURE, 1},
                             {GL_CLIENT_ATTRIB_STACK_DEPTH, 1},
                             {GL_CLIP_DEPTH_MODE, 1},
                             {GL_CLIP_ORIGIN, 1},
                             {GL_COLOR_CLEAR_VALUE, 4},
                             {GL_COLOR_MATERIAL_FACE, 1},
                             {GL_COLOR_MATERIAL_PARAMETER, 1},
                             {GL_COLOR_WRITEMASK, 4},
                             {GL_CULL_FACE_MODE, 1},
                             {GL_CURRENT_COLOR, 4},
                             {GL_CURRENT_NORMAL, 3},
                             {GL_CURRENT_PROGRAM, 1},
                             {GL_CURRENT_RASTER_POSITION, 4},
                             {GL_CURRENT_SECONDARY_COLOR, 4},
                             {GL_DEPTH_BIAS, 1},
                             {GL_DEPTH_CLEAR_VALUE, 1},
                             {GL_DEPTH_FUNC, 1},
                             {GL_DEPTH_RANGE, 2},
                             {GL_DEPTH_SCALE, 1},
                             {GL_DEPTH_WRITEMASK, 1},
                             {GL_DRAW_BUFFER, 1},
                             {GL_DRAW_FRAMEBUFFER_BINDING, 1},
                             {GL_ELEMENT_ARRAY_BUFFER_BINDING, 1},
                             {GL_FOG_COLOR, 4},
                             {GL_FOG_DENSITY, 1},
                             {GL_FRONT_FACE, 1},
                             {GL_LIGHT_MODEL_AMBIENT, 4},
                             {GL_LIGHT_MODEL_COLOR_CONTROL, 1},
                             {GL_LIGHT_MODEL_LOCAL_VIEWER, 1},
                             {GL_LIGHT_MODEL_TWO_SIDE, 1},
                             {GL_LINE_STIPPLE_PATTERN, 1},
                             {GL_LINE_STIPPLE_REPEAT, 1},
                             {GL_LINE_WIDTH, 1},
                             {GL_LOGIC_OP_MODE, 1},
                             {GL_MAP_COLOR, 1},
                             {GL_MATRIX_MODE, 1},
                             {GL_MODELVIEW_MATRIX, 16},
                             {GL_MODELVIEW_STACK_DEPTH, 1},
                             {GL_MIN_SAMPLE_SHADING_VALUE, 1},
                             {GL_PACK_ALIGNMENT, 1},
                             {GL_PACK_INVERT_MESA, 1},
                             {GL_PACK_ROW_LENGTH, 1},
                             {GL_PACK_SKIP_PIXELS, 1},
                             {GL_PACK_SKIP_ROWS, 1},
                             {GL_PACK_SWAP_BYTES, 1},
                             {GL_PIXEL_PACK_BUFFER_BINDING, 1},
                             {GL_PIXEL_UNPACK_BUFFER_BINDING, 1},
                             {GL_POINT_DISTANCE_ATTENUATION, 3},
                             {GL_POINT_SIZE, 1},
                             {GL_POINT_SIZE_MIN, 1},
                             {GL_POLYGON_MODE, 2},
                             {GL_POLYGON_OFFSET_CLAMP, 1},
                             {GL_POLYGON_OFFSET_FACTOR, 1},
                             {GL_POLYGON_OFFSET_UNITS, 1},
                             {GL_PRIMITIVE_RESTART_INDEX, 1},
                             {GL_PROGRAM_PIPELINE_BINDING, 1},
                             {GL_PROJECTION_MATRIX, 16},
                             {GL_PROJECTION_STACK_DEPTH, 1},
                             {GL_PROVOKING_VERTEX, 1},
                             {GL_READ_BUFFER, 1},
                             {GL_READ_FRAMEBUFFER_BINDING, 1},
                             {GL_RED_BIAS, 1},
                             {GL_RED_SCALE, 1},
                             {GL_RENDERBUFFER_BINDING, 1},
                             {GL_SAMPLE_COVERAGE_INVERT, 1},
                             {GL_SAMPLE_COVERAGE_VALUE, 1},
                             {GL_SCISSOR_BOX, 4},
                             {GL_SHADE_MODEL, 1},
                             {GL_STENCIL_CLEAR_VALUE, 1},
                             {GL_STENCIL_FUNC, 1},
                             {GL_STENCIL_REF, 1},
                             {GL_STENCIL_WRITEMASK, 1},
                             {GL_UNIFORM_BUFFER_BINDING, 1},
                             {GL_UNPACK_ALIGNMENT, 1},
                             {GL_UNPACK_ROW_LENGTH, 1},
                             {GL_UNPACK_SKIP_PIXELS, 1},
                             {GL_UNPACK_SKIP_ROWS, 1},
                             {GL_UNPACK_SWAP_BYTES, 1},
                             {GL_VERTEX_ARRAY_BINDING, 1},
                             {GL_VIEWPORT, 4},
                             {GL_ZOOM_X, 1},
                             {GL_ZOOM_Y, 1}};
constexpr Query kValuesOfUnits[] = {
    {GL_CURRENT_TEXTURE_COORDS, 4},    {GL_SAMPLER_BINDING, 1},    {GL_TEXTURE_BINDING_1D, 1},
    {GL_TEXTURE_BINDING_2D, 1},        {GL_TEXTURE_BINDING_3D, 1}, {GL_TEXTURE_BINDING_CUBE_MAP, 1},
    {GL_TEXTURE_BINDING_RECTANGLE, 1}, {GL_TEXTURE_MATRIX, 16},    {GL_TEXTURE_STACK_DEPTH, 1}};
constexpr GLenum kSwitches[] = {GL_ALPHA_TEST,
                                GL_AUTO_NORMAL,
                                GL_BLEND,
                                GL_CLIP_PLANE0,
                                GL_CLIP_PLANE1,
                                GL_COLOR_LOGIC_OP,
                                GL_COLOR_MATERIAL,
                                GL_COLOR_SUM,
                                GL_CULL_FACE,
                                GL_DEPTH_CLAMP,
                                GL_DEPTH_TEST,
                                GL_DITHER,
                                GL_FOG,
                                GL_FRAMEBUFFER_SRGB,
                                GL_LIGHT0,
                                GL_LIGHT1,
                                GL_LIGHTING,
                                GL_LINE_SMOOTH,
                                GL_LINE_STIPPLE,
                                GL_MULTISAMPLE,
                                GL_NORMALIZE,
                                GL_POINT_SMOOTH,
                                GL_POINT_SPRITE,
                                GL_POLYGON_OFFSET_FILL,
                                GL_POLYGON_SMOOTH,
                                GL_POLYGON_STIPPLE,
                                GL_PRIMITIVE_RESTART,
                                GL_RASTERIZER_DISCARD,
                                GL_RESCALE_NORMAL,
                                GL_SAMPLE_ALPHA_TO_COVERAGE,
                                GL_SAMPLE_COVERAGE,
                                GL_SAMPLE_MASK,
                                GL_SAMPLE_SHADING,
                                GL_SCISSOR_TEST,
                                GL_STENCIL_TEST,
                                GL_VERTEX_PROGRAM_POINT_SIZE,
                                GL_VERTEX_ARRAY,
                                GL_NORMAL_ARRAY,
                                GL_COLOR_ARRAY};
constexpr GLenum kSwitchesOfUnits[] = {GL_TEXTURE_1D,       GL_TEXTURE_2D,        GL_TEXTURE_3D,
                                       GL_TEXTURE_CUBE_MAP, GL_TEXTURE_RECTANGLE, GL_TEXTURE_GEN_S,
                                       GL_TEXTURE_GEN_T};

State ReadState() {
    State state;
    const auto read = [&state](const std::string& name, const Query& query) {
        std::vector<float> values(16);
        glGetFloatv(query.name, values.data());
        values.resize(size_t(query.count));
        state[name + std::to_string(query.name)] = values;
    };
    for (const Query& query : kValues)
        read("value ", query);
    for (const GLenum name : kSwitches)
        state["switch " + std::to_string(name)] = {float(glIsEnabled(name))};
    for (const GLenum name : {GL_AMBIENT, GL_DIFFUSE, GL_SPECULAR, GL_EMISSION}) {
        std::vector<float> color(4);
        glGetMaterialfv(GL_FRONT, name, color.data());
        state["material " + std::to_string(name)] = color;
        glGetLightfv(GL_LIGHT0, name == GL_EMISSION ? GL_POSITION : name, color.data());
        state["light " + std::to_string(name)] = color;
    }
    for (const GLenum name : {GL_BLEND_SRC_RGB, GL_BLEND_DST_RGB, GL_BLEND_SRC_ALPHA,
                              GL_BLEND_DST_ALPHA, GL_BLEND_EQUATION_RGB, GL_BLEND_EQUATION_ALPHA}) {
        GLint value = 0;
        glGetIntegeri_v(name, 1, &value);
        state["second buffer " + std::to_string(name)] = {float(value)};
    }
    state["second buffer blends"] = {float(glIsEnabledi(GL_BLEND, 1))};
    GLint mask[4];
    glGetIntegeri_v(GL_COLOR_WRITEMASK, 1, mask);
    state["second buffer mask"] = {mask, mask + 4};
    glGetIntegeri_v(GL_SAMPLE_MASK_VALUE, 0, mask);
    state["sample mask"] = {float(mask[0])};
    for (GLuint i = 0; i < 16; ++i) {
        std::vector<float> viewport(10);
        glGetFloati_v(GL_VIEWPORT, i, &viewport[0]);
        glGetFloati_v(GL_SCISSOR_BOX, i, &viewport[4]);
        glGetFloati_v(GL_DEPTH_RANGE, i, &viewport[8]);
        viewport.push_back(float(glIsEnabledi(GL_SCISSOR_TEST, i)));
        state["viewport " + std::to_string(i)] = viewport;
    }
    for (GLenum plane = GL_CLIP_PLANE0; plane <= GL_CLIP_PLANE5; ++plane) {
        double equation[4];
        glGetClipPlane(plane, equation);
        state["clip plane " + std::to_string(plane)] = {equation, equation + 4};
    }
    GLint active = 0;
    glGetIntegerv(GL_ACTIVE_TEXTURE, &active);
    for (int unit = 0; unit < 8; ++unit) {
        glActiveTexture(GL_TEXTURE0 + unit);
        const std::string prefix = "unit " + std::to_string(unit) + " value ";
        for (const Query& query : kValuesOfUnits)
            read(prefix, query);
        for (const GLenum name : kSwitchesOfUnits)
            state[prefix + std::to_string(name)] = {float(glIsEnabled(name))};
        GLint mode = 0;
        glGetTexEnviv(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, &mode);
        float bias = 0;
        glGetTexEnvfv(GL_TEXTURE_FILTER_CONTROL, GL_TEXTURE_LOD_BIAS, &bias);
        state[prefix + "mode"] = {float(mode), bias};
    }
    glActiveTexture(GLenum(active));
    while (glGetError() != GL_NO_ERROR) {
    }
    return state;
}

// What a host may have left behind. The objects die with the window.
struct Rubbish {
    const char* name;
    void (*set)();
};
GLuint MakeBuffer() {
    GLuint buffer;
    glGenBuffers(1, &buffer);
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    glBufferData(GL_ARRAY_BUFFER, 64, nullptr, GL_STATIC_DRAW);
    return buffer;
}
const Rubbish kRubbish[] = {
    {"nothing", [] {}},
    {"another draw buffer",
     [] {
         GLuint texture, framebuffer;
         glGenTextures(1, &texture);
         glBindTexture(GL_TEXTURE_2D, texture);
         glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, kWidth, kHeight, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                      nullptr);
         glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
         glGenFramebuffers(1, &framebuffer);
         glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
         glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT1, GL_TEXTURE_2D, texture, 0);
         glDrawBuffer(GL_COLOR_ATTACHMENT1);
         glReadBuffer(GL_COLOR_ATTACHMENT1);
     }},
    {"no read buffer", [] { glReadBuffer(GL_NONE); }},
    {"another framebuffer to read from",
     [] {
         GLuint framebuffer;
         glGenFramebuffers(1, &framebuffer);
         glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
         glReadBuffer(GL_NONE);
     }},
    {"scissor",
     [] {
         glEnable(GL_SCISSOR_TEST);
         glScissor(3, 4, 5, 6);
     }},
    {"pixel buffers",
     [] {
         glBindBuffer(GL_PIXEL_PACK_BUFFER, MakeBuffer());
         glBindBuffer(GL_PIXEL_UNPACK_BUFFER, MakeBuffer());
     }},
    {"polygons",
     [] {
         glPolygonMode(GL_FRONT_AND_BACK, GL_LINE);
         glEnable(GL_POLYGON_STIPPLE);
         const GLubyte holes[128] = {};
         glPolygonStipple(holes);
         glEnable(GL_POLYGON_SMOOTH);
         glFrontFace(GL_CW);
         glCullFace(GL_FRONT);
         glEnable(GL_CULL_FACE);
     }},
    {"tests and blending",
     [] {
         glEnable(GL_ALPHA_TEST);
         glAlphaFunc(GL_NEVER, 0.5f);
         glBlendEquationSeparate(GL_FUNC_SUBTRACT, GL_MIN);
         glEnable(GL_COLOR_LOGIC_OP);
         glLogicOp(GL_INVERT);
         glEnable(GL_STENCIL_TEST);
         glStencilFunc(GL_NEVER, 1, 1);
         glDepthFunc(GL_NEVER);
         glColorMask(0, 1, 0, 0);
     }},
    {"the second draw buffer",
     [] {
         glEnablei(GL_BLEND, 1);
         glBlendFuncSeparatei(1, GL_DST_COLOR, GL_ZERO, GL_ONE, GL_SRC_ALPHA);
         glBlendEquationSeparatei(1, GL_MAX, GL_MIN);
     }},
    {"masks and an equation of buffers",
     [] {
         glColorMaski(1, 0, 1, 0, 1);
         glBlendEquation(GL_MULTIPLY_KHR);
         glEnable(GL_BLEND);
     }},
    {"further viewports",
     [] {
         for (GLuint i = 0; i < 16; ++i) {
             glViewportIndexedf(i, float(i), float(i + 1), float(i + 10), float(i + 12));
             glScissorIndexed(i, GLint(i), GLint(i), 3, 4);
             glDepthRangeIndexed(i, 0.25, 0.5);
         }
         glEnablei(GL_SCISSOR_TEST, 2);
     }},
    {"samples",
     [] {
         glEnable(GL_SAMPLE_MASK);
         glSampleMaski(0, 0);
         glEnable(GL_SAMPLE_COVERAGE);
         glSampleCoverage(0.25f, GL_TRUE);
         glEnable(GL_SAMPLE_ALPHA_TO_COVERAGE);
         glEnable(GL_SAMPLE_ALPHA_TO_ONE);
         glEnable(GL_SAMPLE_SHADING);
         glMinSampleShading(1);
         glDisable(GL_MULTISAMPLE);
     }},
    {"depth and colours",
     [] {
         glEnable(GL_DEPTH_CLAMP);
         glDepthRange(1, 0);
         glEnable(GL_FRAMEBUFFER_SRGB);
         glProvokingVertex(GL_FIRST_VERTEX_CONVENTION);
         glPolygonOffsetClamp(5, 6, 0.001f);
         glEnable(GL_POLYGON_OFFSET_FILL);
         glDisable(GL_DITHER);
     }},
    {"clipping",
     [] {
         glEnable(GL_CLIP_PLANE0);
         const double nothing[] = {0, 0, 0, -1};
         glClipPlane(GL_CLIP_PLANE0, nothing);
         glEnable(GL_CLIP_PLANE0 + 7);
         glClipPlane(GL_CLIP_PLANE0 + 7, nothing);
         if (GLEW_ARB_clip_control) glClipControl(GL_UPPER_LEFT, GL_ZERO_TO_ONE);
         glEnable(GL_RASTERIZER_DISCARD);
     }},
    {"restarts",
     [] {
         glEnable(GL_PRIMITIVE_RESTART);
         glPrimitiveRestartIndex(3);
     }},
    {"pixel transfer",
     [] {
         glPixelTransferf(GL_RED_SCALE, 0.25f);
         glPixelTransferf(GL_GREEN_BIAS, 0.5f);
         glPixelTransferf(GL_DEPTH_SCALE, 0.5f);
         glPixelStorei(GL_UNPACK_SKIP_PIXELS, 3);
         glPixelStorei(GL_PACK_ROW_LENGTH, 500);
         glPixelStorei(GL_PACK_INVERT_MESA, GL_TRUE);
         glPixelStorei(GL_PACK_SWAP_BYTES, GL_TRUE);
         glPixelStorei(GL_UNPACK_SWAP_BYTES, GL_TRUE);
         glPixelZoom(2, -3);
     }},
    {"samplers",
     [] {
         GLuint sampler;
         glGenSamplers(1, &sampler);
         glSamplerParameteri(sampler, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_BORDER);
         glSamplerParameteri(sampler, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
         for (GLuint unit = 0; unit < 8; ++unit)
             glBindSampler(unit, sampler);
     }},
    {"texture units",
     [] {
         for (int unit = 0; unit < 8; ++unit) {
             glActiveTexture(GL_TEXTURE0 + unit);
             glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_DECAL);
             glTexEnvf(GL_TEXTURE_FILTER_CONTROL, GL_TEXTURE_LOD_BIAS, 5);
             glEnable(GL_TEXTURE_GEN_S);
             glMatrixMode(GL_TEXTURE);
             glTranslatef(float(unit), 2, 3);
         }
         glActiveTexture(GL_TEXTURE3);
         glEnable(GL_TEXTURE_CUBE_MAP);
         glClientActiveTexture(GL_TEXTURE5);
     }},
    {"arrays",
     [] {
         GLuint array;
         glEnableClientState(GL_COLOR_ARRAY);
         glColorPointer(4, GL_FLOAT, 0, reinterpret_cast<void*>(16));
         glGenVertexArrays(1, &array);
         glBindVertexArray(array);
         glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, MakeBuffer());
         glEnableVertexAttribArray(3);
     }},
    {"strokes and light",
     [] {
         glLineWidth(3);
         glPointSize(4);
         glColor4f(0.1f, 0.2f, 0.3f, 0.4f);
         glNormal3f(1, 0, 0);
         glEnable(GL_FOG);
         glEnable(GL_LIGHTING);
         glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, 1);
         const float red[] = {1, 0, 0, 1};
         glMaterialfv(GL_FRONT_AND_BACK, GL_EMISSION, red);
         glShadeModel(GL_FLAT);
         GLuint renderbuffer;
         glGenRenderbuffers(1, &renderbuffer);
         glBindRenderbuffer(GL_RENDERBUFFER, renderbuffer);
     }},
};

void ExpectSame(const State& before, const char* step) {
    const State after = ReadState();
    for (const auto& [name, values] : before)
        EXPECT_EQ(after.at(name), values) << name << " after " << step;
}

} // namespace

TEST(HostContext, ChangesNoPictureAndFindsEverythingAgain) {
    LentContextStage clean;
    const HostWindow usual;
    const std::vector<uint8_t> picture = clean.Picture();
    EXPECT_TRUE(clean.ShowsBall());
    clean.engine.reset();
    for (const Rubbish& rubbish : kRubbish) {
        SCOPED_TRACE(rubbish.name);
        LentContextStage stage;
        const HostWindow window;
        rubbish.set();
        const State before = ReadState();
        QelErrorCode error;
        for (int frame = 0; frame < 2; ++frame) {
            EXPECT_EQ(stage.Picture(), picture) << frame;
            ExpectSame(before, "101");
        }
        const QelTextureKey key = {};
        stage.engine->DoBeginRender(&error);
        ExpectSame(before, "119");
        stage.engine->DoEndRender(&error, true);
        ExpectSame(before, "120");
        stage.engine->UpdateTexture(&error, key);
        ExpectSame(before, "114");
        stage.Settings().face_style = k3DStyleCartoon;
        stage.RenderState().clipPlane.enabled = 1;
        stage.Picture();
        ExpectSame(before, "101 with a style");
        stage.engine->ReleaseGPUResources();
        ExpectSame(before, "116");
        stage.DrawToScreen(true);
        stage.Render();
        ExpectSame(before, "101 to the screen");
        stage.engine->InvalidateVolumeRenderer();
        stage.engine.reset();
        ExpectSame(before, "102");
    }
}

TEST(HostContext, DrawsInTheMiddleOfAJobOfTheHosts) {
    static GLuint query; // dies with the window
    const struct {
        const char* name;
        void (*begin)();
        void (*end)();
    } jobs[] = {{"selection",
                 [] {
                     static GLuint names[8];
                     glSelectBuffer(8, names);
                     glRenderMode(GL_SELECT);
                 },
                 [] { EXPECT_EQ(glRenderMode(GL_RENDER), 0); }},
                {"a full stack of settings",
                 [] {
                     for (int width = 1; width <= 16; ++width) {
                         glLineWidth(float(width));
                         glPushAttrib(GL_LINE_BIT);
                     }
                 },
                 [] { glPopAttrib(); }},
                {"a full stack of settings of the client",
                 [] {
                     for (int i = 0; i < 16; ++i)
                         glPushClientAttrib(GL_CLIENT_ALL_ATTRIB_BITS);
                 },
                 [] { glPopClientAttrib(); }},
                {"a program beside a pipeline",
                 [] {
                     GLuint pipeline;
                     glGenProgramPipelines(1, &pipeline);
                     glBindProgramPipeline(pipeline);
                     const char* text = "void main() { gl_FragColor = vec4(1); }";
                     const GLuint program = glCreateShaderProgramv(GL_FRAGMENT_SHADER, 1, &text);
                     glUseProgram(program);
                     glDeleteProgram(program); // when it is in use no more
                 },
                 [] { glUseProgram(0); }},
                {"drawing only if something was seen",
                 [] {
                     glGenQueries(1, &query);
                     glBeginQuery(GL_SAMPLES_PASSED, query);
                     glEndQuery(GL_SAMPLES_PASSED);
                     glBeginConditionalRender(query, GL_QUERY_WAIT);
                 },
                 [] { glEndConditionalRender(); }}, // loaded by the window
                {"a display list", [] { glNewList(glGenLists(1), GL_COMPILE); }, glEndList}};
    for (const auto& job : jobs) {
        SCOPED_TRACE(job.name);
        LentContextStage stage;
        const HostWindow window;
        const std::vector<uint8_t> picture = stage.Picture();
        stage.Settings().face_style = k3DStyleNormals;
        EXPECT_NE(stage.Picture(), picture); // nor will that one be left
        stage.Settings().face_style = k3DStyleSmooth;
        job.begin();
        const State before = ReadState();
        EXPECT_EQ(stage.Picture(), picture);
        ExpectSame(before, "101");
        stage.DrawToScreen(true);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        stage.engine.reset();
        ExpectSame(before, "102");
        job.end();
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
        EXPECT_TRUE(ShowsBall(ReadScreen()));
    }
}

TEST(HostContext, LeavesItsPicturesOutOfWhatTheHostCounts) {
    LentContextStage stage;
    const HostWindow window;
    const std::vector<uint8_t> picture = stage.Picture();
    GLuint query;
    GLint samples = -1;
    glGenQueries(1, &query);
    glBeginQuery(GL_SAMPLES_PASSED, query);
    EXPECT_EQ(stage.Picture(), picture);
    glEndQuery(GL_SAMPLES_PASSED);
    glGetQueryObjectiv(query, GL_QUERY_RESULT, &samples);
    EXPECT_EQ(samples, 0);
    stage.engine.reset();
}

TEST(HostContext, NeedsNoSurfaceForAPictureInMemory) {
    LentContextStage stage;
    const HostWindow window(nullptr, HostWindow::Kind::kUsual, false);
    for (int frame = 0; frame < 3; ++frame) {
        stage.Picture();
        EXPECT_TRUE(stage.ShowsBall());
    }
    stage.DrawToScreen(true);
    EXPECT_NE(stage.Render(), QEL_ERROR_NONE);
    stage.DrawToScreen(false);
    stage.Picture();
    EXPECT_TRUE(stage.ShowsBall());
    stage.engine.reset();
}

// The host closes its window and opens another, which often gets the same handle and where its own
// objects have the names that the engine's had.
TEST(HostContext, LeavesTheObjectsOfANewWindowAlone) {
    const struct {
        const char* name;
        void (*use)(LentContextStage&);
    } selectors[] = {
        {"101", [](LentContextStage& stage) { stage.Picture(); }},
        {"102", [](LentContextStage& stage) { stage.engine.reset(); }},
        {"106", [](LentContextStage& stage) { stage.engine->InvalidateVolumeRenderer(); }},
        {"114",
         [](LentContextStage& stage) {
             QelErrorCode error;
             stage.engine->UpdateTexture(&error, {});
         }},
        {"116", [](LentContextStage& stage) { stage.engine->ReleaseGPUResources(); }},
    };
    for (const auto& selector : selectors)
        for (const bool closesDisplay : {false, true}) {
            SCOPED_TRACE(testing::Message()
                         << selector.name << ", closes display: " << closesDisplay);
            LentContextStage stage;
            auto window = std::make_unique<HostWindow>();
            const std::vector<uint8_t> picture = stage.Picture();
            if (closesDisplay) window->CloseDisplay();
            window.reset();
            window = std::make_unique<HostWindow>();

            constexpr int kCount = 100;
            GLuint textures[kCount], buffers[kCount], framebuffers[kCount];
            glGenTextures(kCount, textures);
            glGenBuffers(kCount, buffers);
            glGenFramebuffers(kCount, framebuffers);
            for (int i = 0; i < kCount; ++i) {
                glBindTexture(GL_TEXTURE_2D, textures[i]);
                glBindBuffer(GL_ARRAY_BUFFER, buffers[i]);
                glBindFramebuffer(GL_FRAMEBUFFER, framebuffers[i]);
            }
            glBindFramebuffer(GL_FRAMEBUFFER, 0);
            selector.use(stage);
            EXPECT_TRUE(window->IsCurrent());
            for (int i = 0; i < kCount; ++i)
                EXPECT_TRUE(glIsTexture(textures[i]) && glIsBuffer(buffers[i]) &&
                            glIsFramebuffer(framebuffers[i]))
                    << i;
            if (!stage.engine) continue;
            EXPECT_EQ(stage.Picture(), picture);
            stage.engine.reset();
        }
}

// Between selectors 119 and 120 the picture lies on the card.
TEST(HostContext, KeepsThePictureWhenItsWindowCloses) {
    LentContextStage stage;
    auto window = std::make_unique<HostWindow>();
    const std::vector<uint8_t> picture = stage.Picture();
    QelErrorCode error;
    for (const bool opensAnother : {false, true}) {
        window = std::make_unique<HostWindow>();
        stage.engine->DoBeginRender(&error);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        window.reset();
        if (opensAnother) window = std::make_unique<HostWindow>();
        std::ranges::fill(stage.pixels, uint8_t{1});
        stage.engine->DoEndRender(&error, true);
        EXPECT_EQ(error, QEL_ERROR_NONE);
        EXPECT_EQ(stage.pixels, picture);
    }
    stage.engine->DoBeginRender(&error);
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    window->CloseDisplay(); // that ends the card's memory, too
    stage.engine->DoEndRender(&error, true);
    EXPECT_NE(error, QEL_ERROR_NONE);
    EXPECT_EQ(stage.Picture(), picture);
    stage.engine.reset();
}

// Only framebuffers belong to one window.
TEST(HostContext, KeepsWhatItsWindowsShare) {
    LentContextStage stage;
    const HostWindow first;
    const std::vector<uint8_t> picture = stage.Picture();
    const HostWindow second(&first);
    for (int i = 0; i < 3; ++i)
        for (const HostWindow* window : {&second, &first}) {
            window->MakeCurrent();
            const LogCapture log;
            EXPECT_EQ(stage.Picture(), picture);
            EXPECT_EQ(log.Text().find("GPU LOAD"), std::string::npos);
            EXPECT_EQ(log.Text().find("TEXTURE LOAD"), std::string::npos);
        }
    stage.engine.reset();
}

TEST(HostContext, ShowsThePictureInAWindowThatOpensLater) {
    LentContextStage stage;
    const std::vector<uint8_t> picture = stage.Picture();
    const HostWindow window;
    stage.DrawToScreen(true);
    for (int frame = 0; frame < 2; ++frame) {
        glClear(GL_COLOR_BUFFER_BIT);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(ShowsBall(ReadScreen()));
    }
    // A picture in memory needs no window.
    stage.DrawToScreen(false);
    window.LeaveAll();
    EXPECT_EQ(stage.Picture(), picture);
    EXPECT_FALSE(eglGetCurrentContext());
    window.MakeCurrent();
    stage.DrawToScreen(true);
    const LogCapture log;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_TRUE(ShowsBall(ReadScreen()));
    EXPECT_EQ(log.Text().find("TEXTURE LOAD"), std::string::npos); // it was kept
    stage.engine.reset();
}

// The engine's volume may have the name of a texture that the host has in its own context.
TEST(HostContext, KeepsItsTexturesWhenAVolumeChanges) {
    LentContextStage stage;
    stage.RenderState().hostGLState = 0;
    FormulaVolume volume(16, 16, 8, 4, [](const float4& p) { return float4(1, p.x, p.y, 1); });
    HostDisplayList slices;
    volume.AddTo(&slices, &stage.RenderState());
    stage.record->displayList = slices.Get();
    stage.scene->meshList->isVolume = 1;
    stage.Settings().renderVolume = 1;
    stage.Settings().render_faces = 0;
    const std::vector<uint8_t> picture = stage.Picture();

    const HostWindow window;
    GLuint textures[50];
    glGenTextures(50, textures);
    for (const GLuint texture : textures)
        glBindTexture(GL_TEXTURE_2D, texture);
    stage.engine->InvalidateVolumeRenderer();
    for (const GLuint texture : textures)
        EXPECT_TRUE(glIsTexture(texture)) << texture;
    EXPECT_EQ(stage.Picture(), picture);
    stage.engine.reset(); // it looks at the slices
}

TEST(HostContext, SaysThatAPictureCantBeShown) {
    for (const int8_t hostGLState : {0, -1}) { // it isn't lent, or there is none
        SCOPED_TRACE(int(hostGLState));
        LentContextStage stage;
        const HostWindow window;
        stage.RenderState().hostGLState = hostGLState;
        stage.DrawToScreen(true);
        for (const uint64_t style : {k3DStyleFaceIDs, k3DStyleSmooth}) {
            stage.Settings().face_style = style;
            EXPECT_NE(stage.Render(), QEL_ERROR_NONE) << style;
        }
        EXPECT_TRUE(window.IsCurrent());
        stage.DrawToScreen(false);
        stage.Picture();
        EXPECT_TRUE(stage.ShowsBall());
        stage.engine.reset();
    }
}

TEST(HostContext, DrawsIntoWindowsAndFramebuffersOfEveryKind) {
    using Kind = HostWindow::Kind;
    for (const Kind kind : {Kind::kCore, Kind::kRobust, Kind::kOpenGLES}) {
        SCOPED_TRACE(int(kind));
        LentContextStage stage;
        const HostWindow window(nullptr, kind);
        stage.DrawToScreen(true);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(ShowsBall(ReadScreen()));

        GLuint picture, framebuffer;
        glGenTextures(1, &picture);
        glBindTexture(GL_TEXTURE_2D, picture);
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA8, kWidth, kHeight);
        glGenFramebuffers(1, &framebuffer);
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, picture, 0);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(ShowsBall(ReadScreen()));
        stage.engine.reset();
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR)); // some of them lack what others have
    }
    eglBindAPI(EGL_OPENGL_API);
}

TEST(HostContext, LeavesAHostWithOpenGLESWhatItChose) {
    LentContextStage stage;
    eglBindAPI(EGL_OPENGL_ES_API);
    stage.Picture();
    EXPECT_TRUE(stage.ShowsBall());
    EXPECT_EQ(eglQueryAPI(), EGLenum(EGL_OPENGL_ES_API));
    stage.engine.reset();
    EXPECT_EQ(eglQueryAPI(), EGLenum(EGL_OPENGL_ES_API));
}

TEST(HostContext, IsTheHostsOwnInItsFunctions) {
    LentContextStage clean;
    const std::vector<uint8_t> picture = clean.Picture();
    clean.engine.reset();
    using Install = void (*)(QelRenderState*, std::function<void()>);
    const Install functions[] = {DoInHostCall<&QelRenderState::getTextureFunction>,
                                 DoInHostCall<&QelRenderState::getTextureSizeFunction>,
                                 DoInHostCall<&QelRenderState::shaderProviderFunction>};
    enum After { kNothing, kOwnContext, kNoContext, kOtherContext, kCount };
    for (const Install& install : functions)
        for (int after = 0; after < kCount; ++after)
            for (const bool toScreen : {false, true}) {
                SCOPED_TRACE(testing::Message()
                             << &install - functions << ' ' << after << ' ' << toScreen);
                LentContextStage stage;
                const HostWindow other, window;
                glEnable(GL_SCISSOR_TEST);
                int calls = 0;
                install(&stage.RenderState(), [&] {
                    ++calls;
                    EXPECT_TRUE(window.IsCurrent());
                    EXPECT_TRUE(glIsEnabled(GL_SCISSOR_TEST));
                    if (after == kOwnContext) window.MakeCurrent();
                    if (after == kNoContext) window.LeaveAll();
                    if (after == kOtherContext) other.MakeCurrent();
                });
                stage.DrawToScreen(toScreen);
                EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
                EXPECT_GT(calls, 0);
                EXPECT_TRUE(window.IsCurrent());
                if (toScreen)
                    EXPECT_TRUE(ShowsBall(ReadScreen()));
                else
                    EXPECT_EQ(stage.pixels, picture);
                stage.DrawToScreen(false);
                EXPECT_EQ(stage.Picture(), picture);
                calls = 0;
                EXPECT_EQ(stage.Picture(), picture);
                EXPECT_EQ(calls, 0); // to change contexts takes long
                stage.engine.reset();
            }
}

TEST(HostContext, SurvivesThatTheHostClosesThingsInItsFunctions) {
    for (const bool closesDisplay : {false, true}) {
        SCOPED_TRACE(closesDisplay);
        LentContextStage stage;
        auto window = std::make_unique<HostWindow>();
        int calls = 0;
        DoInHostCall<&QelRenderState::getTextureFunction>(&stage.RenderState(), [&] {
            if (calls++) return;
            if (!closesDisplay) return window->CloseSurface();
            window->CloseDisplay();
            window.reset();
            window = std::make_unique<HostWindow>();
        });
        stage.DrawToScreen(true);
        EXPECT_NE(stage.Render(), QEL_ERROR_NONE); // nobody sees it
        EXPECT_TRUE(window->IsCurrent());
        if (closesDisplay) {
            glClear(GL_COLOR_BUFFER_BIT);
            EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
            EXPECT_TRUE(ShowsBall(ReadScreen()));
        }
        window.reset();
        stage.DrawToScreen(false);
        for (int frame = 0; frame < 2; ++frame) {
            stage.Picture();
            EXPECT_TRUE(stage.ShowsBall());
        }
        stage.engine.reset();
    }
}
