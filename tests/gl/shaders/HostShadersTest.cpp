// The texts that our host serves.
#include <gtest/gtest.h>

#include <functional>

#include "gl/shaders/QelCgShader.h"
#include "gl/surface/QelShaderKey.h"
#include "host/editor/ShaderFiles.h"
#include "tests/gl/Canvas.h"

namespace {

struct Program {
    const char* file;
    const char* vertex;
    const char* fragment;
};

// Everything that a surface can have.
std::string LargestVariant() {
    std::array<bool, kMax3DMapTypes> maps;
    maps.fill(true);
    return "#define ENABLE_LIGHTING\n" + QelLightDefines({1, 1, 1, true, true}) +
           QelMapDefines(maps);
}

} // namespace

TEST(HostShaders, EveryEntryLinks) {
    const Canvas canvas;
    constexpr Program kSurfaces[] = {
        {"surface_shaders.cg", "vertMain", "fragMain"},
        {"surface_shaders.cg", "vertMain", "fragMainUnlit"},
        {"surface_shaders.cg", "vertMain", "shadowCasterMain"},
        {"surface_shaders.cg", "vertMain", "shadowCatcherFragMain"},
        {"uv_shaders.cg", "paintMaskVertex", "paintMaskFrag"},
        {"uv_shaders.cg", "depthVertMain", "depthFragMain"},
        {"uv_shaders.cg", "uvVertMain", "uvFragMain"},
        {"environment_shaders.cg", "vertEnvironment", "fragEnvironment_QelRegularImage"},
        {"environment_shaders.cg", "vertEnvironment", "fragEnvironment"},
        {nullptr, "surface_shader_vertex.glsl", "surface_shader_fragment.glsl"},
        {nullptr, "surface_shader_vertex.glsl", "isc_shader_fragment.glsl"},
        {nullptr, "surface_shader_vertex.glsl", "constant_color_fragment.glsl"},
    };
    for (const auto& [file, vertex, fragment] : kSurfaces)
        for (const std::string& defines :
             {std::string(" "), LargestVariant(),
              std::string("#define ENABLE_ADVANCED_REFRACTION_REFLECTION 1\n")})
            EXPECT_TRUE(QelCgShader::Load(ServeShaderFile, {file, vertex, fragment, defines}))
                << fragment << "\n"
                << defines;

    constexpr const char* kVolumeEntries[] = {
        "fragUniversalVolumeShader", "fragUniversalVolumeClipPlaneShader", "fragSimpleClipPlane"};
    constexpr const char* kColors[] = {"#define USE_VOLUME_COLOR\n\r", "",
                                       "#define USE_VOLUME_GRADIENT_SOLID_RENDERING\n\r"};
    for (const char* entry : kVolumeEntries)
        for (const std::string color : kColors)
            for (const char* transfer : {"", "#define USE_VOLUME_1D_TRANSFER_FUNCTION\n\r"})
                for (const char* shading : {"", "#define USE_VOLUME_SHADING_GRADIENT\n\r"})
                    EXPECT_TRUE(QelCgShader::Load(
                        ServeShaderFile,
                        {"volume_shaders.cg", "vertVolume", entry, color + transfer + shading}))
                        << entry << "\n"
                        << color << transfer << shading;
}
