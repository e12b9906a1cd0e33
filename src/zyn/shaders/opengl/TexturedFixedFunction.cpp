#include "zyn/shaders/opengl/TexturedFixedFunction.h"

#include "zyn/lighting/PhongBRDF.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/textures/TextureSampling.h"

namespace ZYN {

ShadedColor TexturedFixedFunction::shadeWithFootprint(float footprint, const Ray& ray,
                                                      const HitAttributes& hit,
                                                      RenderContext& context) const {
    PhongBRDF brdf;
    brdf.mDiffuse = mpDiffuseTexture
                        ? sampleTextureFootprint(*mpDiffuseTexture, hit.texCoord(), footprint)
                        : mDiffuse;
    brdf.mSpecular = mSpecular;
    brdf.mAmbient = brdf.mDiffuse * mAmbient;
    brdf.mfShininess = mfShininess;
    return ShadeFixedFunction(brdf, mSurrounding, TWO_SIDED, ray, hit, context);
}

} // namespace ZYN
