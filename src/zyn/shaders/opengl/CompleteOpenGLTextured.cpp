#include "zyn/shaders/opengl/CompleteOpenGLTextured.h"

#include "zyn/lighting/PhongBRDF.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/ray/Ray.h"
#include "zyn/textures/TextureSampling.h"

namespace ZYN {

CompleteOpenGLTextured::CompleteOpenGLTextured() {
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
    PhongBRDF brdf;
    brdf.mDiffuse = mDiffuse;
    if (mpDiffuseTexture) {
        const float footprint = ray.footprintAt(ray.mfTMax) * hit.mTexCoordScales[0];
        brdf.mDiffuse = sampleTextureFootprint(*mpDiffuseTexture, hit.texCoord(), footprint);
    }
    brdf.mSpecular = mSpecular;
    brdf.mAmbient = brdf.mDiffuse * mAmbient;
    brdf.mfShininess = mfShininess;
    return ShadeFixedFunction(brdf, mSurrounding, TWO_SIDED, ray, hit, context);
}

} // namespace ZYN
