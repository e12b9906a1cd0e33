// The parameters, and values derived from them.
#include "zyn/shaders/uber/QuillmereUberShader.h"

#include <algorithm>
#include <cmath>

#include "zyn/backgrounds/SphereMapBackground.h"

namespace ZYN {
namespace {

// Half a turn around the z axis.
Matrix4 halfTurn() {
    const float sine = std::sin(kPi), cosine = std::cos(kPi); // the sine isn't quite 0
    return {{{cosine, -sine, 0, 0}, {sine, cosine, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
}

} // namespace

// Clients may use parameters by index, so the order must not change.
QuillmereUberShader::QuillmereUberShader()
    : mEnvironmentTransform(halfTurn()), mpInternalBackground(new SphereMapBackground) {
    mEnvironmentTransform.toArray(mEnvironmentTransformLinearArray);
    addLightingParameters();
    addTextureParameters();
    addSurfaceParameters();
    addTexturePlacementParameters();

    addBoolParameter("Render SDM", &mbRenderSDM);
    addFloatParameter("EmissiveTextureRange", &mEmissiveTextureRange.x, 2);
    addFloatParameter("VolumeNoiseParameters", &mVolumeNoise.x, 4);
    addFloatParameter("WorldToNormalizedUnitBBOXMatrix", &mWorldToUnitBox[0].x, 16, HINT_MATRIX4X4);
    addBoolParameter("FlatShading", &mbFlatShading);
    addBoolParameter("One-Sided", &mbOneSided);

    if (mpInternalBackground) {
        mnBackgroundMapIndex = mpInternalBackground->findParameter("Environment Map");
        mnBackgroundTransformIndex = mpInternalBackground->findParameter("EnvironmentTransform");
        mpInternalBackground->setParameter("Use Constant Color", false);
    }
    QuillmereUberShader::parameterChanged(0);
}

void QuillmereUberShader::addLightingParameters() {
    addBoolParameter("TrueReflections", &mbTrueReflections);
    addBoolParameter("TrueRefractions", &mbTrueRefractions);
    addFloatParameter("Diffuse", &mDiffuse.x, 4, HINT_COLOR_RGBA);
    addFloatParameter("Specular", &mSpecular.x, 4, HINT_COLOR_RGBA);
    addFloatParameter("Ambient", &mAmbient.x, 4, HINT_COLOR_RGBA);
    addFloatParameter("Shininess", &mfShininess);
    addFloatParameter("Reflection", &mReflection.x, 4, HINT_COLOR_RGBA);
    addFloatParameter("Emissive", &mEmissive.x, 4, HINT_COLOR_RGBA);
    addBoolParameter("Diffuse Inter-reflection", &mbDiffuseInterreflection);
    addBoolParameter("Fast Diffuse Inter-reflection", &mbFastDiffuseInterreflection);
    addBoolParameter("Phong Inter-reflection", &mbPhongInterreflection);
    addBoolParameter("BlendUnlitWithBaseValue", &mbBlendUnlitWithBaseValue);
}

void QuillmereUberShader::addTextureParameters() {
    addRefParameter("DiffuseTexture", &mDiffuseMap.mpTexture);
    addRefParameter("SpecularTexture", &mSpecularMap.mpTexture);
    addRefParameter("ShininessTexture", &mShininessMap.mpTexture);
    addRefParameter("BumpTexture", &mBumpMap.mpTexture);
    addRefParameter("RoughnessTexture", &mRoughnessMap.mpTexture);
    addRefParameter("EnvironmentTexture", &mEnvironmentMap.mpTexture);
    addRefParameter("ReflectionTexture", &mReflectionMap.mpTexture);
    addRefParameter("EmissiveTexture", &mEmissiveMap.mpTexture);
    addRefParameter("OpacityTexture", &mOpacityMap.mpTexture);
    addRefParameter("UnlitDiffuseTexture", &mpUnlitDiffuseTexture);
    addRefParameter("NormalTexture", &mNormalMap.mpTexture);
}

void QuillmereUberShader::addSurfaceParameters() {
    addFloatParameter("IOR", &mfIOR);
    addFloatParameter("Dispersion", &mfDispersion);
    addFloatParameter("Transparency", &mTransparency.x, 4, HINT_COLOR_RGBA);
    addFloatParameter("Bump Strength", &mfBumpStrength);
    addFloatParameter("Roughness Strength", &mfRoughnessStrength);
    addBoolParameter("RenderFaceIDs", &mbRenderFaceIDs);
    addBoolParameter("IncludeFaceRepairType", &mbIncludeFaceRepairType);
    addIntParameter("Irradiance Samples", &mnIrradianceSamples);
    addIntParameter("Irradiance Max Bounces", &mnIrradianceMaxBounces);
    addFloatParameter("EnvironmentTransform", &mEnvironmentTransform[0].x, 16, HINT_MATRIX4X4);
    addFloatParameter("EnvironmentTransformLinearArray", mEnvironmentTransformLinearArray, 16);
    addFloatParameter("RepairTypeColorLUT", &mRepairTypeColors[0].x, 64);
}

void QuillmereUberShader::addTexturePlacementParameters() {
    struct {
        const char* mScaleName;
        const char* mOffsetName;
        TextureMap* mpMap;
    } const maps[] = {
        {"DiffuseTextureScale", "DiffuseTextureOffset", &mDiffuseMap},
        {"SpecularTextureScale", "SpecularTextureOffset", &mSpecularMap},
        {"ShininessTextureScale", "ShininessTextureOffset", &mShininessMap},
        {"BumpTextureScale", "BumpTextureOffset", &mBumpMap},
        {"RoughnessTextureScale", "RoughnessTextureOffset", &mRoughnessMap},
        {"EnvironmentTextureScale", "EnvironmentTextureOffset", &mEnvironmentMap},
        {"ReflectionTextureScale", "ReflectionTextureOffset", &mReflectionMap},
        {"EmissiveTextureScale", "EmissiveTextureOffset", &mEmissiveMap},
        {"OpacityTextureScale", "OpacityTextureOffset", &mOpacityMap},
        {"NormalTextureScale", "NormalTextureOffset", &mNormalMap},
    };
    for (const auto& map : maps)
        addFloatParameter(map.mScaleName, &map.mpMap->mScale.x, 2);
    for (const auto& map : maps)
        addFloatParameter(map.mOffsetName, &map.mpMap->mOffset.x, 2);
}

void QuillmereUberShader::parameterChanged(int) {
    mfCutoff = std::pow(0.0001f, 1 / mfShininess);
    updateEnvironment();
    updateUsedAttributes();
    if (mnIrradianceMaxBounces > 1) mnIrradianceMaxBounces = 1;
    noteEmission();
    if (isEmissive() != mbWasEmissive) {
        mbWasEmissive = !mbWasEmissive;
        mnSwitchStamp = NextChangeStamp();
    }
}

void QuillmereUberShader::updateUsedAttributes() {
    const TextureMap* const maps[] = {
        &mDiffuseMap,     &mSpecularMap,   &mShininessMap, &mBumpMap,    &mRoughnessMap,
        &mEnvironmentMap, &mReflectionMap, &mEmissiveMap,  &mOpacityMap, &mNormalMap};
    const bool hasMaps =
        mpUnlitDiffuseTexture ||
        std::ranges::any_of(maps, [](const TextureMap* map) { return bool(*map); });
    mnUsedAttributes = hasMaps ? getRequiredAttributes() : VERTEX_NORMAL | VERTEX_TANGENT;
    if (!hasMaps && mfRoughnessStrength == 0) mnUsedAttributes = VERTEX_NORMAL;
}

// Clients write all parameters before a render, and most of them as they were.
void QuillmereUberShader::noteEmission() {
    const float4 change = mEmissive - mKnownEmissive;
    if (isBlack(change) && mEmissiveMap == mKnownEmissiveMap) return;
    mKnownEmissive = mEmissive;
    mKnownEmissiveMap = mEmissiveMap;
    mnEmissionStamp = NextChangeStamp();
}

uint32_t QuillmereUberShader::getEmissionStamp() const {
    if (!mEmissiveMap) return mnEmissionStamp;
    const uint32_t texels = mEmissiveMap.mpTexture->getChangeStamp();
    return IsLaterStamp(texels, mnEmissionStamp) ? texels : mnEmissionStamp;
}

void QuillmereUberShader::updateEnvironment() {
    if (!mpInternalBackground) return; // there was no memory for it
    mpInternalBackground->setParameter(mnBackgroundMapIndex,
                                       Ref<ITexture2D>(mEnvironmentMap.mpTexture));
    mpInternalBackground->setParameter(mnBackgroundTransformIndex, mEnvironmentTransformLinearArray,
                                       16);
    mpActiveEnvironment = mEnvironmentMap ? mpInternalBackground.get() : nullptr;
}

} // namespace ZYN
