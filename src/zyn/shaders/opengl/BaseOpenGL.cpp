#include "zyn/shaders/opengl/BaseOpenGL.h"

namespace ZYN {

BaseOpenGL::BaseOpenGL() {
    mSurrounding.mReflectivity = {0, 0, 0, 1};
    addFloatParameter("Diffuse", &mBRDF.mDiffuse.x, 4, HINT_COLOR_RGBA);
    addFloatParameter("Specular", &mBRDF.mSpecular.x, 4, HINT_COLOR_RGBA);
    addFloatParameter("Ambient", &mBRDF.mAmbient.x, 4, HINT_COLOR_RGBA);
    addFloatParameter("Shininess", &mBRDF.mfShininess);
    addFloatParameter("Transparency", &mfTransparency);
    addBoolParameter("Reflections", &mSurrounding.mbReflections);
    addFloatParameter("Reflectivity", &mSurrounding.mReflectivity.x, 4, HINT_COLOR_RGBA);
    addBoolParameter("Diffuse Inter-reflection", &mSurrounding.mbInterreflection);
    addRefParameter("EnvironmentTexture", &mpEnvironmentTexture);
}

ShadedColor BaseOpenGL::shade(const Ray& ray, const HitAttributes& hit,
                              RenderContext& context) const {
    return ShadeFixedFunction(mBRDF, mSurrounding, ONE_SIDED, ray, hit, context);
}

} // namespace ZYN
