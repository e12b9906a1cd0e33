#include "gl/surface/QelSurfaceParameters.h"

#include <iterator>

namespace {

constexpr auto kVertex = QelCgStage::kVertex, kFragment = QelCgStage::kFragment;

constexpr QelSurfaceParameterName kNames[] = {
    {kVertex, "modelViewProj"},
    {kVertex, "modelView"},
    {kVertex, "modelViewIT"},
    {kVertex, "modelViewCamera"},
    {kVertex, "normalMultiplier"},
    {kVertex, "uivScreenSize"},
    {kVertex, "uivTextureSize"},
    {kFragment, "fmodelViewCamera"},
    {kFragment, "fmodelViewIT"},
    {kFragment, "fmodelViewInverted"},
    {kFragment, "inverseMVPMatrix"},
    {kFragment, "worldToUV"},
    {kFragment, "iEyeToWorldMatrix"},
    {kFragment, "iEyeToNormalizedBBOXMatrix"},
    {kFragment, "gBBOXDiagonal"},
    {kFragment, "clippingPlane"},
    {kFragment, "extraReflectionClippingPlane"},
    {kFragment, "qel_force_flat_shading"},
    {kFragment, "gMultipliesByAlpha"},
    {kFragment, "material.Ka"},
    {kFragment, "material.Kd"},
    {kFragment, "material.Ks"},
    {kFragment, "material.Ke"},
    {kFragment, "material.selfillum"},
    {kFragment, "material.le_params"},
    {kFragment, "material.shininess"},
    {kFragment, "material.reflectivity"},
    {kFragment, "material.opacity"},
    {kFragment, "material.ior"},
    {kFragment, "roughness"},
    {kFragment, "refraction_flag"},
    {kFragment, "iGlobalAmbientColor"},
    {kFragment, "gShadowMap"},
    {kFragment, "gShadowTint"},
    {kFragment, "gShadowFirst"},
    {kFragment, "gShadowLookupBudget"},
    {kFragment, "gShadowMapTextureNormalizers"},
    {kFragment, "noiseTexture"},
    {kFragment, "gTileOrigin"},
    {kFragment, "meshShadowOpacity"},
    {kFragment, "reflectionTransformationMatrix"},
    {kFragment, "refractionTransformationMatrix"},
    {kFragment, "background_texture"},
    {kFragment, "background_texture_matrix"},
    {kFragment, "sphericalHarmonicsTransformationMatrix"},
    {kFragment, "sphericalHarmonicMatrixRed"},
    {kFragment, "sphericalHarmonicMatrixGreen"},
    {kFragment, "sphericalHarmonicMatrixBlue"},
    {kFragment, "environmentColor"},
    {kFragment, "unscaledIBLColor"},
    {kFragment, "discreteShininess3DTex"},
    {kFragment, "bumpTextureNormalizer"},
    {kFragment, "bumpStrength"},
    {kFragment, "qel_bump_2_params"},
    {kFragment, "bumpNormalPreviewFlags"},
    {kFragment, "volumeNoiseTexture"},
    {kFragment, "volumeNoiseBumpParams"},
    {kFragment, "textureSize"},
    {kFragment, "reflectionColorOpacity"},
    {kFragment, "reflectionTexture"},
    {kFragment, "reflectionDepthTexture"},
    {kFragment, "objectUVtoReflectionUV"},
    {kFragment, "groundPlaneWorldEquation"},
    {kFragment, "reflectionBufferDimensions"},
};
static_assert(std::size(kNames) == static_cast<size_t>(QelSurfaceParameter::kCount));

} // namespace

std::span<const QelSurfaceParameterName> QelGetSurfaceParameterNames() { return kNames; }
