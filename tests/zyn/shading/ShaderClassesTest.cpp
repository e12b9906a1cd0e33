// What clients know of the shaders: their names, and their parameters with order and defaults.
#include <gtest/gtest.h>

#include <sstream>

#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/context/ObjectFactory.h"
#include "zyn/shaders/BaseOpenGL.h"
#include "zyn/shaders/BaseRayTracingShader.h"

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
        float numbers[16];
        bool flag;
        char text[64];
        Ref<ITexture> texture;
        if (object.getParameter(i, numbers))
            for (int k = 0; k < count; ++k)
                list << ' ' << numbers[k];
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

TEST(ShaderClasses, BasesCannotBeCreatedByName) {
    const ObjectFactory factory;
    for (const char* name : {"Shader", "BaseOpenGL", "BaseRayTracingShader", "BackgroundShader"})
        EXPECT_FALSE(factory.create(name)) << name;
    EXPECT_FALSE(Ref<Asset>(Shader::staticType().create()));
    EXPECT_TRUE(Ref<Asset>(BaseOpenGL::staticType().create()));
}

TEST(ShaderClasses, ConstantBackgroundFollowsItsColorBrightnessAndTint) {
    const ObjectFactory factory;
    const Ref<BackgroundShader> background(factory.create("ConstantColorBackground"));
    EXPECT_EQ(ListParameters(*background),
              "Brightness (0) 1\n"
              "Background Color (33) 0.7 0.7 0.7 1\n"
              "Background Color (33) 0.7 0.7 0.7 1\n");
    const auto expectSeen = [&](const float4& rgba) {
        const float4 seen = background->lookup(float4(0.0f), false).toRGBA();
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
