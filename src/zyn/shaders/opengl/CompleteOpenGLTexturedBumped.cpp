#include "zyn/shaders/opengl/CompleteOpenGLTexturedBumped.h"

#include "zyn/ray/HitAttributes.h"
#include "zyn/ray/Ray.h"

namespace ZYN {

CompleteOpenGLTexturedBumped::CompleteOpenGLTexturedBumped() {
    addFloatParameter("Diffuse", &mDiffuse.x, 4, HINT_COLOR_RGBA);
    addFloatParameter("Specular", &mSpecular.x, 4, HINT_COLOR_RGBA);
    addFloatParameter("Ambient", &mAmbient.x, 4, HINT_COLOR_RGBA);
    addFloatParameter("Shininess", &mfShininess);
    addBoolParameter("Reflections", &mSurrounding.mbReflections);
    addFloatParameter("Reflectivity", &mSurrounding.mReflectivity.x, 4, HINT_COLOR_RGBA);
    addFloatParameter("BumpScale", &mfBumpScale);
    addRefParameter("DiffuseTexture", &mpDiffuseTexture);
    addRefParameter("BumpTexture", &mpBumpTexture);
    addRefParameter("EnvironmentTexture", &mpEnvironmentTexture);
    addBoolParameter("Diffuse Inter-reflection", &mSurrounding.mbInterreflection);
}

ShadedColor CompleteOpenGLTexturedBumped::shade(const Ray& ray, const HitAttributes& hit,
                                                RenderContext& context) const {
    // The level only depends on the ray's width, not on the texture's size on the surface.
    return shadeWithFootprint(ray.footprintAt(ray.mfTMax), ray, hit, context);
}

} // namespace ZYN
