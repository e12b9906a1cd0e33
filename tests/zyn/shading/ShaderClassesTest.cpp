// What clients know of the shaders: their names, and their parameters with order and defaults.
#include <gtest/gtest.h>

#include <sstream>

#include "../PaintedMap.h"
#include "ShadingParts.h"
#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/context/ObjectFactory.h"
#include "zyn/shaders/BaseRayTracingShader.h"
#include "zyn/shaders/opengl/BaseOpenGL.h"

namespace {

using namespace ZYN;

// One parameter a line: its name, hint and values.
std::string ListParameters(const IParameterCollection& object) {
    std::ostringstream list;
    for (int i = 0; i < object.getParameterCount(); ++i) {
        const char* name;
        PARAMETER_HINT hint;
        DATA_TYPE type;
        int count;
        object.getParameterInfo(i, &name, &hint, &type, &count);
        list << name << " (" << hint << ")";
        float numbers[64];
        int whole;
        bool flag;
        char text[64];
        Ref<ITexture> texture;
        if (object.getParameter(i, numbers))
            for (int k = 0; k < count; ++k)
                list << ' ' << numbers[k];
        if (object.getParameter(i, &whole)) list << ' ' << whole;
        if (object.getParameter(i, &flag)) list << (flag ? " on" : " off");
        if (object.getParameter(i, text)) list << ' ' << text;
        if (object.getParameter(i, &texture)) list << (texture ? " set" : " null");
        list << '\n';
    }
    return list.str();
}

struct ShaderClass {
    const char* mName;
    uint32_t mnAttributes;
    const char* mParent;
    const char* mParameters; // after "Name"
};

const ShaderClass kShaders[] = {
    {"CompleteOpenGL", 2, "BaseOpenGL",
     "Diffuse (33) 1 1 1 1\n"
     "Specular (33) 0.2 0.2 0.2 1\n"
     "Ambient (33) 0.1 0.1 0.1 0\n"
     "Shininess (0) 25\n"
     "Transparency (0) 0\n"
     "Reflections (0) off\n"
     "Reflectivity (33) 0 0 0 1\n"
     "Diffuse Inter-reflection (0) off\n"
     "EnvironmentTexture (50) null\n"},
    {"CompleteOpenGLTextured", 66, "Shader",
     "Diffuse (33) 1 1 1 1\n"
     "Specular (33) 0.2 0.2 0.2 1\n"
     "Ambient (33) 0.1 0.1 0.1 1\n"
     "Shininess (0) 25\n"
     "DiffuseTexture (50) null\n"
     "Reflections (0) off\n"
     "Reflectivity (33) 0.4 0.4 0.4 1\n"
     "Diffuse Inter-reflection (0) off\n"},
    {"CompleteOpenGLTexturedBumped", 66, "Shader",
     "Diffuse (33) 1 1 1 1\n"
     "Specular (33) 0.2 0.2 0.2 1\n"
     "Ambient (33) 0 0 0 1\n"
     "Shininess (0) 25\n"
     "Reflections (0) off\n"
     "Reflectivity (33) 0.4 0.4 0.4 1\n"
     "BumpScale (0) 1\n"
     "DiffuseTexture (50) null\n"
     "BumpTexture (50) null\n"
     "EnvironmentTexture (50) null\n"
     "Diffuse Inter-reflection (0) off\n"},
    {"QuillmereUnshadedColorShader", 78, "Shader",
     "ConstantColor (33) 1 1 1 1\n"
     "UseVertexColor (0) off\n"},
    {"QuillmereUberShader", 78, "Shader",
     "TrueReflections (0) off\n"
     "TrueRefractions (0) off\n"
     "Diffuse (33) 1 1 1 1\n"
     "Specular (33) 0.2 0.2 0.2 1\n"
     "Ambient (33) 0 0 0 0\n"
     "Shininess (0) 25\n"
     "Reflection (33) 0.2 0.2 0.2 0\n"
     "Emissive (33) 0 0 0 0\n"
     "Diffuse Inter-reflection (0) off\n"
     "Fast Diffuse Inter-reflection (0) off\n"
     "Phong Inter-reflection (0) off\n"
     "BlendUnlitWithBaseValue (0) off\n"
     "DiffuseTexture (50) null\n"
     "SpecularTexture (50) null\n"
     "ShininessTexture (50) null\n"
     "BumpTexture (50) null\n"
     "RoughnessTexture (50) null\n"
     "EnvironmentTexture (50) null\n"
     "ReflectionTexture (50) null\n"
     "EmissiveTexture (50) null\n"
     "OpacityTexture (50) null\n"
     "UnlitDiffuseTexture (50) null\n"
     "NormalTexture (50) null\n"
     "IOR (0) 1\n"
     "Dispersion (0) 0\n"
     "Transparency (33) 0 0 0 0\n"
     "Bump Strength (0) 1\n"
     "Roughness Strength (0) 0\n"
     "RenderFaceIDs (0) off\n"
     "IncludeFaceRepairType (0) off\n"
     "Irradiance Samples (0) 2\n"
     "Irradiance Max Bounces (0) 1\n"
     "EnvironmentTransform (12) -1 8.74228e-08 0 0 -8.74228e-08 -1 0 0 0 0 1 0 0 0 0 1\n"
     "EnvironmentTransformLinearArray (0) -1 8.74228e-08 0 0 -8.74228e-08 -1 0 0 0 0 "
     "1 0 0 0 0 1\n"
     "RepairTypeColorLUT (0) 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 "
     "0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0\n"
     "DiffuseTextureScale (0) 1 1\n"
     "SpecularTextureScale (0) 1 1\n"
     "ShininessTextureScale (0) 1 1\n"
     "BumpTextureScale (0) 1 1\n"
     "RoughnessTextureScale (0) 1 1\n"
     "EnvironmentTextureScale (0) 1 1\n"
     "ReflectionTextureScale (0) 1 1\n"
     "EmissiveTextureScale (0) 1 1\n"
     "OpacityTextureScale (0) 1 1\n"
     "NormalTextureScale (0) 1 1\n"
     "DiffuseTextureOffset (0) 0 0\n"
     "SpecularTextureOffset (0) 0 0\n"
     "ShininessTextureOffset (0) 0 0\n"
     "BumpTextureOffset (0) 0 0\n"
     "RoughnessTextureOffset (0) 0 0\n"
     "EnvironmentTextureOffset (0) 0 0\n"
     "ReflectionTextureOffset (0) 0 0\n"
     "EmissiveTextureOffset (0) 0 0\n"
     "OpacityTextureOffset (0) 0 0\n"
     "NormalTextureOffset (0) 0 0\n"
     "Render SDM (0) off\n"
     "EmissiveTextureRange (0) 0 1\n"
     "VolumeNoiseParameters (0) 0 0 0 0\n"
     "WorldToNormalizedUnitBBOXMatrix (12) 1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1\n"
     "FlatShading (0) off\n"
     "One-Sided (0) off\n"},
    {"QuillmereFaceIDShader", 0, "Shader", ""},
};

TEST(ShaderClasses, KeepTheirNamesKindsAndParameters) {
    const ObjectFactory factory;
    for (const ShaderClass& expected : kShaders) {
        SCOPED_TRACE(expected.mName);
        const Ref<Shader> shader(factory.create(expected.mName));
        ASSERT_TRUE(shader);
        EXPECT_STREQ(shader->getType().getParent().getName(), expected.mParent);
        EXPECT_FALSE(shader->getType().isKindOf(BaseRayTracingShader::staticType()));
        EXPECT_EQ(shader->getRequiredAttributes(), expected.mnAttributes);
        EXPECT_FALSE(shader->isEmissive() || shader->isTransparent());
        EXPECT_EQ(ListParameters(*shader),
                  std::string("Name (8) Default\n") + expected.mParameters);
    }
}

// Lit by a glowing panel, they would ask it for its light without end, and half clear ones between
// two lamps each other for shadows.
TEST(ShaderClasses, SimpleOnesAreDarkForRaysThatLookForLight) {
    for (const char* name :
         {"CompleteOpenGL", "CompleteOpenGLTextured", "CompleteOpenGLTexturedBumped"}) {
        LitSquare square{Ref<IShader>(ObjectFactory().create(name))};
        for (const RAY_KIND kind : {RAY_EMISSION, RAY_SHADOW}) {
            Ray ray = LitSquare::rayFrom(1);
            ray.setKind(kind);
            ASSERT_TRUE(square.prepare().traceAndShade(&ray, kNoSky));
            EXPECT_TRUE(isBlack(ray.mShaded.mColor)) << name;
            EXPECT_TRUE(ray.mShaded.isOpaque()) << name;
        }
    }
}

// Hits come without the attributes that no parameter needs.
TEST(ShaderClasses, MaterialsWithImagesNeedAllTheirAttributes) {
    const ObjectFactory factory;
    const Ref<Shader> shader(factory.create("QuillmereUberShader"));
    EXPECT_EQ(shader->getUsedAttributes(), uint32_t(VERTEX_NORMAL));
    shader->setParameter("Roughness Strength", 0.5f);
    EXPECT_EQ(shader->getUsedAttributes(), uint32_t(VERTEX_NORMAL | VERTEX_TANGENT));
    shader->setParameter("Roughness Strength", 0.0f);

    const MapMaker maps;
    for (const char* image :
         {"DiffuseTexture", "SpecularTexture", "ShininessTexture", "BumpTexture",
          "RoughnessTexture", "EnvironmentTexture", "ReflectionTexture", "EmissiveTexture",
          "OpacityTexture", "UnlitDiffuseTexture", "NormalTexture"}) {
        shader->setParameter(image, maps.fill({1, 1, 1, 1}));
        EXPECT_EQ(shader->getUsedAttributes(), shader->getRequiredAttributes()) << image;
        shader->setParameter(image, Ref<ITexture2D>());
        EXPECT_EQ(shader->getUsedAttributes(), uint32_t(VERTEX_NORMAL)) << image;
    }
}

TEST(ShaderClasses, BasesCannotBeCreatedByName) {
    const ObjectFactory factory;
    for (const char* name : {"Shader", "BaseOpenGL", "BaseRayTracingShader", "BackgroundShader"})
        EXPECT_FALSE(factory.create(name)) << name;
    EXPECT_FALSE(Ref<Asset>(Shader::staticType().create()));
    EXPECT_TRUE(Ref<Asset>(BaseOpenGL::staticType().create()));
    const Ref<Shader> base(Ref<Asset>(BaseRayTracingShader::staticType().create()));
    ASSERT_TRUE(base);
    EXPECT_EQ(base->getRequiredAttributes(), 70u);
}

TEST(ShaderClasses, ConstantBackgroundFollowsItsColorBrightnessAndTint) {
    const ObjectFactory factory;
    const Ref<BackgroundShader> background(factory.create("ConstantColorBackground"));
    EXPECT_EQ(ListParameters(*background),
              "Brightness (0) 1\n"
              "Background Color (33) 0.7 0.7 0.7 1\n"
              "Background Color (33) 0.7 0.7 0.7 1\n");
    const auto expectSeen = [&](const float4& rgba) {
        const float4 seen = background->shadeReflection(float4(0.0f), false).toRGBA();
        for (int i = 0; i < 4; ++i)
            EXPECT_FLOAT_EQ(seen[i], rgba[i]) << "lane " << i;
    };
    background->setParameter("Brightness", 2.0f);
    expectSeen({1.4f, 1.4f, 1.4f, 1});
    background->setParameter(2, 1.0f, 0.5f, 0.0f, 0.5f);
    expectSeen({2, 1, 0, 0.5f});
    background->setTint({{0.5f, 1, 1, 0}, {0, 0, 0, 0}});
    expectSeen({1, 1, 0, 0.5f});
}

} // namespace
