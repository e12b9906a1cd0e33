#include "zyn/shaders/opengl/CompleteOpenGLTextured.h"

#include "zyn/ray/HitAttributes.h"
#include "zyn/ray/Ray.h"

namespace ZYN {

CompleteOpenGLTextured::CompleteOpenGLTextured() {
    mAmbient = {0.1f, 0.1f, 0.1f, 1};
    addFloatParameter("Diffuse", &mDiffuse.x, 4, HINT_COLOR_RGBA);
    addFloatParameter("Specular", &mSpecular.x, 4, HINT_COLOR_RGBA);
    addFloatParameter("Ambient", &mAmbient.x, 4, HINT_COLOR_RGBA);
    addFloatParameter("Shininess", &mfShininess);
    addRefParameter("DiffuseTexture", &mpDiffuseTexture);
    addBoolParameter("Reflections", &mSurrounding.mbReflections);
    addFloatParameter("Reflectivity", &mSurrounding.mReflectivity.x, 4, HINT_COLOR_RGBA);
    addBoolParameter("Diffuse Inter-reflection", &mSurrounding.mbInterreflection);
}

ShadedColor CompleteOpenGLTextured::shade(const Ray& ray, const HitAttributes& hit,
                                          RenderContext& context) const {
    return shadeWithFootprint(ray.footprintAt(ray.mfTMax) * hit.mTexCoordScales[0], ray, hit,
                              context);
}

} // namespace ZYN
