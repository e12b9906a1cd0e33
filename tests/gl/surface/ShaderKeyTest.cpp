#include "gl/surface/QelShaderKey.h"

#include <gtest/gtest.h>

#include <vector>

// The text is what shaders of the host are written for.
TEST(ShaderKey, DefinesTheVariant) {
    QelShaderKey key;
    key.lightCount = 2;
    key.lights = {2, 0, 0, true, false};
    key.maps[QelDiffuseMap] = true;
    EXPECT_EQ(QelShaderDefines(key),
              "#define CONDITIONAL_SHADER_COMPILATION\n"
              "#define ENABLE_LIGHTING\n"
              "#define NUMBER_OF_LIGHTS 2\n"
              "#define NUMBER_OF_ACTIVE_INFINITE_LIGHTS 2\n"
              "#define NUMBER_OF_ACTIVE_SPOT_LIGHTS 0\n"
              "#define NUMBER_OF_ACTIVE_POINT_LIGHTS 0\n"
              "#define ENABLE_GL_SHADOWS\n"
              "#define ENABLE_SPECULAR_HIGHLIGHTS\n"
              "#define ENABLE_FRAGMENT_LIGHTING\n"
              "#define ENABLE_ANGULAR_FALOFF\n"
              "#define ENABLE_ATTENUATION\n"
              "#define ENABLE_QelDiffuseMap\n"
              "#define ENABLE_ROUGHNESS\n"
              "#define ENABLE_ADVANCED_REFRACTION_REFLECTION 1\n"
              "#define GPU_BUMP_GRADIENT_CALCULATION\n"
              "#define BUMP_CENTRAL_DIFFERENCE\n"
              "#define SINGLE_PASS_SHADER\n");

    key.lightCount = 0;
    EXPECT_NE(QelShaderDefines(key).find("ZERO_LIGHTS\n#define NUMBER_OF_ACTIVE_INFINITE_LIGHTS 0"),
              std::string::npos);
    EXPECT_EQ(QelShaderDefines(key).find("ENABLE_LIGHTING"), std::string::npos);
    key.lightCount = -1; // an unlit program has no word about lights
    EXPECT_EQ(QelShaderDefines(key).find("LIGHT"), std::string::npos);
}

TEST(ShaderKey, ChoosesTheLightingThatTheMaterialNeeds) {
    constexpr const char *kSpecular = "ENABLE_SPECULAR", *kVertex = "ENABLE_VERTEX_LIGHTING",
                         *kFragment = "ENABLE_FRAGMENT_LIGHTING";
    const struct {
        const char* name;
        std::vector<QelMapType> maps;
        bool hasSpecularColor, specular, fragment;
    } cases[] = {
        {"dull", {QelDiffuseMap}, false, false, false},
        {"shining", {}, true, true, false},
        {"shining in places", {QelSpecularColorMap}, false, true, false},
        {"polished in places", {QelSpecularExponentMap}, false, true, true},
        {"bumpy", {QelBumpMap}, false, false, true},
        {"with normals", {QelNormalMap}, false, false, true},
    };
    for (const auto& [name, maps, hasSpecularColor, specular, fragment] : cases) {
        QelShaderKey key;
        key.lightCount = 1;
        key.hasSpecularColor = hasSpecularColor;
        for (const QelMapType map : maps)
            key.maps[map] = true;
        const auto has = [&](const char* text) {
            return QelShaderDefines(key).find(text) != std::string::npos;
        };
        EXPECT_TRUE(has(kSpecular) && has(kFragment)) << name << ": both are on unless one asks";
        key.specular = key.fragmentLighting = QelShaderChoice::kAutomatic;
        EXPECT_EQ(has(kSpecular), specular) << name;
        EXPECT_EQ(has(kFragment), fragment) << name;
        EXPECT_EQ(has(kVertex), !fragment) << name;
        key.specular = key.fragmentLighting = QelShaderChoice::kOff;
        EXPECT_TRUE(!has(kSpecular) && has(kVertex)) << name;
    }
}
