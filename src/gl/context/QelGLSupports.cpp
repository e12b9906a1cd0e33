#include "gl/context/QelGLSupports.h"

#include <GL/glew.h>

#include <algorithm>

#include "base/QelFormat.h"
#include "base/QelLog.h"
#include "gl/context/objects/QelGLUploads.h"
#include "gl/errors/QelGLDiagnostics.h"

namespace {

constexpr char kBanner[] = "------------------------------------------------------------\n";

// Extensions and versions in the order of the log. Those without a member are for the reader.
struct Capability {
    const char* name;
    const char* label;
    bool QelGLSupports::*member;
};
constexpr Capability kCapabilities[] = {
    {"GL_VERSION_1_2", "OpenGL 1.2", &QelGLSupports::fOpenGL12},
    {"GL_VERSION_1_3", "OpenGL 1.3", nullptr},
    {"GL_VERSION_1_4", "OpenGL 1.4", &QelGLSupports::fOpenGL14},
    {"GL_VERSION_1_5", "OpenGL 1.5", &QelGLSupports::fOpenGL15},
    {"GL_VERSION_2_0", "OpenGL 2.0", &QelGLSupports::fOpenGL20},
    {"GL_VERSION_2_1", "OpenGL 2.1", &QelGLSupports::fOpenGL21},
    {"GL_ARB_vertex_program", "ARB Vertex Programs", nullptr},
    {"GL_ARB_fragment_program", "ARB Fragment Programs", nullptr},
    {"GL_ARB_vertex_shader", "GLSL vertex shaders", nullptr},
    {"GL_ARB_fragment_shader", "GLSL fragment shaders", nullptr},
    {"GL_EXT_framebuffer_object", "FrameBufferObject", &QelGLSupports::fFramebufferObjects},
    {"GL_ARB_texture_rectangle", "Texture Rectangles", &QelGLSupports::fTextureRectangles},
    {"GL_EXT_texture_cube_map", "Cube Maps", &QelGLSupports::fCubeMaps},
    {"GL_ARB_texture_float", "Floating Point Textures", &QelGLSupports::fFloatTextures},
    {"GL_ARB_occlusion_query", "Occlusion query", &QelGLSupports::fOcclusionQuery},
    {"GL_ARB_multisample", "Multisampling", nullptr},
    {"GL_ARB_point_sprite", "Point Sprites", &QelGLSupports::fPointSprites},
    {"GL_ARB_texture_non_power_of_two", "Non Power-Of-Two", &QelGLSupports::fNonPowerOfTwoTextures},
    {"GL_ARB_vertex_buffer_object", "Vertex Buffer Objects", &QelGLSupports::fVertexBufferObjects},
    {"GL_ARB_shader_texture_lod", "MIP/LOD Texture Lookups", nullptr},
};

// Limits that only the log shows.
struct Limit {
    const char* format;
    GLenum name;
};
constexpr Limit kLimits[] = {
    {"Maximum regular texture units = %d\n", GL_MAX_TEXTURE_UNITS},
    {"Maximum COMBINED texture units = %d\n", GL_MAX_COMBINED_TEXTURE_IMAGE_UNITS},
    {"Maximum VERTEX texture units = %d\n", GL_MAX_VERTEX_TEXTURE_IMAGE_UNITS},
    {"Maximum FRAGMENT texture units = %d\n", GL_MAX_TEXTURE_IMAGE_UNITS},
    {"Maximum draw buffers number = %d\n", GL_MAX_DRAW_BUFFERS},
    {"Maximum UNIFORM float parameters per VERTEX program = %d\n",
     GL_MAX_VERTEX_UNIFORM_COMPONENTS},
    {"Maximum UNIFORM float parameters per FRAGMENT program = %d\n",
     GL_MAX_FRAGMENT_UNIFORM_COMPONENTS},
    {"Maximum VARYING float parameters for VERTEX->FRAGMENT = %d\n", GL_MAX_VARYING_FLOATS},
    {"Maximum float ATTRIBUTES for VERTEX program = %d\n", GL_MAX_VERTEX_ATTRIBS},
    {"Maximum texcoord sets = %d\n", GL_MAX_TEXTURE_COORDS},
};

const char* CurrentString(uint32_t name) {
    const GLubyte* text = glGetString(name);
    return text ? reinterpret_cast<const char*>(text) : "";
}

bool CurrentSupport(const char* extension) { return glewIsSupported(extension); }

std::string ToLower(std::string text) {
    std::transform(text.begin(), text.end(), text.begin(),
                   [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; });
    return text;
}

bool Contains(const std::string& text, const char* part) {
    return text.find(part) != std::string::npos;
}

bool IsUsableCard(const std::string& vendor, const std::string& renderer) {
    if (Contains(renderer, "RADEON") && Contains(renderer, "9800")) {
        QelLogPrint("--- Blacklisted card detected, shutting engine down!\n");
        return false;
    }
    if (Contains(vendor, "Microsoft") && Contains(renderer, "GDI") &&
        Contains(renderer, "Generic")) {
        QelLogPrint("--- No driver installed on Windows. Please update the driver!\n");
        return false;
    }
    return true;
}

void ReadRange(const char* label, GLenum name, float range[2]) {
    glGetFloatv(name, range);
    QelLogPrint("%s =  [%f, %f]\n", label, range[0], range[1]);
}

void ReadLimits(QelGLSupports* supports) {
    QelGLErrorCheckpoint();
    GLint instructions = 0;
    glGetProgramivARB(GL_FRAGMENT_PROGRAM_ARB, GL_MAX_PROGRAM_INSTRUCTIONS_ARB, &instructions);
    if (glGetError() == GL_NO_ERROR)
        QelLogPrint("ARB Maximum Instruction Count : GL_MAX_PROGRAM_INSTRUCTIONS_ARB - %d\n",
                    instructions);
    for (const Limit& limit : kLimits) {
        GLint value = 0;
        glGetIntegerv(limit.name, &value);
        if (glGetError() == GL_NO_ERROR) QelLogPrint(limit.format, value);
    }
    float smooth[2] = {0, 0};
    ReadRange("Aliased point size range", GL_ALIASED_POINT_SIZE_RANGE,
              supports->fAliasedPointSizeRange);
    ReadRange("Smooth point size range", GL_SMOOTH_POINT_SIZE_RANGE, smooth);
    ReadRange("Aliased line width range", GL_ALIASED_LINE_WIDTH_RANGE,
              supports->fAliasedLineWidthRange);
    ReadRange("Smooth line width range", GL_SMOOTH_LINE_WIDTH_RANGE, smooth);
}

} // namespace

const QelGLDriver kQelGLCurrentDriver = {CurrentString, CurrentSupport};

bool QelGLIsIntelRenderer(const QelGLSupports& supports) {
    return Contains(supports.fVendorLowerCase, "intel") ||
           Contains(supports.fRendererLowerCase, "intel");
}

bool QelGLIsNvidiaRenderer(const QelGLSupports& supports) {
    return Contains(supports.fVendorLowerCase, "nvidia") ||
           Contains(supports.fRendererLowerCase, "nvidia");
}

bool QelGLLoadFunctions() {
    QelLogPrint("... Initializing Extensions... \n... GLEW ... \n");
    const GLenum error = glewInit();
    // Without an X display the loader complains after it has loaded everything.
    if (error == GLEW_OK || (error == GLEW_ERROR_NO_GLX_DISPLAY && glGetString(GL_VERSION))) {
        QelLogPrint("OK!\n");
        return true;
    }
    QelLogPrint("FAILED TO INITIALIZE! GLEW ERROR %d\n", static_cast<int>(error));
    return false;
}

QelGLSupports QelGLProbeCapabilities(uint32_t totalVRAM, const QelGLDriver& driver) {
    const std::string vendor = driver.getString(GL_VENDOR);
    const std::string renderer = driver.getString(GL_RENDERER);
    QelLogPrint("%s", kBanner);
    QelLogPrint("Vendor:      %s\n", vendor.c_str());
    QelLogPrint("Version:     %s\n", driver.getString(GL_VERSION));
    QelLogPrint("Renderer:    %s\n", renderer.c_str());
    QelLogPrint("GLSL Version:    %s\n", driver.getString(GL_SHADING_LANGUAGE_VERSION));
    QelLogPrint("%s", kBanner);

    QelGLSupports supports;
    if (!IsUsableCard(vendor, renderer)) return supports;
    supports.fNeedsCgSurfaces = Contains(vendor, "Intel") && renderer == "Intel(R) HD Graphics";
    supports.fVendorLowerCase = ToLower(vendor);
    supports.fRendererLowerCase = ToLower(renderer);

    for (const Capability& capability : kCapabilities) {
        const bool supported = driver.isSupported(capability.name);
        QelLogPrint(supported ? "+++ %s - supported!\n" : "--- %s NOT SUPPORTED...\n",
                    capability.label);
        if (capability.member) supports.*capability.member = supported;
    }
    supports.fProgrammableShading = driver.isSupported("GL_ARB_vertex_program") &&
                                    driver.isSupported("GL_ARB_fragment_program");
    supports.fUseFBO = supports.fFramebufferObjects;
    supports.fGLSL = supports.fOpenGL20;
    supports.fMinimalGLMode = supports.fFramebufferObjects && supports.fTextureRectangles &&
                              supports.fOpenGL12 && !supports.fOpenGL14;
    supports.fMaxTextureWidth = supports.fMaxTextureHeight = kQelLargestTexture;
    QelLogPrint("%s", kBanner);
    ReadLimits(&supports);
    supports.fTotalVRAM = totalVRAM;
    QelLogPrint(">>>>>> Total VRAM %s bytes\n", QelFormatWithThousands(totalVRAM));
    return supports;
}
