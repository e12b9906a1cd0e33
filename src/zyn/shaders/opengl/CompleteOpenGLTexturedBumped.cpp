#include "zyn/shaders/opengl/CompleteOpenGLTexturedBumped.h"

#include "zyn/lighting/PhongBRDF.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/ray/Ray.h"
#include "zyn/textures/TextureSampling.h"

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
    PhongBRDF brdf;
    brdf.mDiffuse = mDiffuse;
    if (mpDiffuseTexture)
        // The level follows the ray's width alone, whatever the texture's size on the surface.
        brdf.mDiffuse =
            sampleTextureFootprint(*mpDiffuseTexture, hit.texCoord(), ray.footprintAt(ray.mfTMax));
    brdf.mSpecular = mSpecular;
    brdf.mAmbient = brdf.mDiffuse * mAmbient;
    brdf.mfShininess = mfShininess;
    return ShadeFixedFunction(brdf, mSurrounding, TWO_SIDED, ray, hit, context);
}

} // namespace ZYN
