#include "zyn/backgrounds/SphereMapBackground.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <new>

#include "zyn/core/Trace.h"
#include "zyn/ray/Ray.h"
#include "zyn/textures/TextureSampling.h"

namespace ZYN {
namespace {

// A conspicuous colour for places where the map can't be read.
const ShadedColor kErrorColor({1, 20 / 255.0f, 147 / 255.0f, 0}, {1, 1, 1, 0});

// The sum of all texels' weights over the sphere: 4 pi, divided by the pi in the unit of diffuse
// light.
constexpr float kWholeSphere = 4;

bool isFinite2(float2 v) { return std::isfinite(v.x) && std::isfinite(v.y); }

} // namespace

SphereMapBackground::SphereMapBackground() {
    mbImportanceSampling = true;
    registerParameters();
    SphereMapBackground::parameterChanged(0);
}

SphereMapBackground::~SphereMapBackground() = default;

void SphereMapBackground::registerParameters() {
    addRefParameter("Environment Map", &mpEnvironmentMap);
    addBoolParameter("Use Constant Color", &mbUseConstantColor);
    addBoolParameter("Use importance sampling", &mbImportanceSampling);
    addBoolParameter("Is a Mirror Ball", &mbMirrorBall);
    addBoolParameter("Mirror Ball is a Light Probe", &mbLightProbe);
    addFloatParameter("EnvironmentTransform", &mEnvironmentTransform[0].x, 16, HINT_MATRIX4X4);
    addFloatParameter("EnvironmentTransform Inv", &mInverseTransform[0].x, 16, HINT_MATRIX4X4);
    addBoolParameter("Derive Spherical Harmonics From Image", &mbDeriveHarmonics);
    addFloatParameter("Diffuse Spherical Harmonic Matrix Red", mHarmonics[0], 16);
    addFloatParameter("Diffuse Spherical Harmonic Matrix Green", mHarmonics[1], 16);
    addFloatParameter("Diffuse Spherical Harmonic Matrix Blue", mHarmonics[2], 16);
    addFloatParameter("ColorAdd", &mColorOffset.x, 4, HINT_COLOR_RGBA);
    addBoolParameter("Is a Regular Image", &mbRegularImage);
    addFloatParameter("Corner UVs", &mCornerUVs[0].x, 8);
    for (int i = 0; i < kMultiMaps; ++i) {
        char name[32];
        std::snprintf(name, sizeof name, "Environment Map %d", i);
        addRefParameter(name, &mpMultiMaps[i]);
    }
    addIntParameter("Multi Map Count", &mnMultiMapCount);
    addFloatParameter("Image Tint", &mImageTint.x, 4, HINT_COLOR_RGBA);
}

void SphereMapBackground::parameterChanged(int index) {
    BackgroundShader::parameterChanged(index);

    // A singular transform keeps the last inverse, so that lookups stay finite.
    mInverseTransform = Inverse(mEnvironmentTransform).value_or(mInverseTransform);

    SphereMapBackground::prepare();
    if (mbDeriveHarmonics) return;
    mDiffuseLight.emplace();
    mDiffuseLight->setIrradianceMatrix(mHarmonics[0], mHarmonics[1], mHarmonics[2]);
}

void SphereMapBackground::prepare() {
    const bool repainted = mpBoundMap && mpBoundMap->getChangeStamp() != mnBoundStamp;
    const bool needsLight = mpBoundMap && !mpPrepared && !isPicture();
    if (mpEnvironmentMap != mpBoundMap || repainted || needsLight) bindEnvironmentMap();
}

// The map only counts as bound if everything went well, so that the next change tries again.
void SphereMapBackground::bindEnvironmentMap() {
    mpBoundMap = nullptr;
    mpPrepared = nullptr;
    if (mbDeriveHarmonics) mDiffuseLight.reset();
    if (!mpEnvironmentMap) return;
    mnBoundStamp = mpEnvironmentMap->getChangeStamp();
    if (isPicture() && !mbDeriveHarmonics) { // only seen; its light would take long to prepare
        mpBoundMap = mpEnvironmentMap;
        return;
    }
    try {
        mpPrepared = PreparedEnvironment::get(mpEnvironmentMap);
        if (!mpPrepared) return;
        if (mbDeriveHarmonics) deriveSphericalHarmonics();
        mpBoundMap = mpEnvironmentMap;
    } catch (const std::bad_alloc&) {
        mpPrepared = nullptr;
        throw;
    } catch (...) { // from the client, who delivers the texels
        ZYN_QEL_ASSERT(false, "The environment map can't be read");
        mpPrepared = nullptr;
    }
}

void SphereMapBackground::deriveSphericalHarmonics() {
    if (!mpPrepared && mpBoundMap) mpPrepared = PreparedEnvironment::get(mpBoundMap);
    if (!mpPrepared) {
        mDiffuseLight.emplace();
        return;
    }
    mDiffuseLight = mpPrepared->getLight();
    mDiffuseLight->addUniform(mColorOffset, kWholeSphere);
    mDiffuseLight->buildIrradianceMatrix();
}

ShadedColor SphereMapBackground::shadeDirection(const Ray& ray) const {
    if (!showsImage()) return mConstantColor;

    float2 uv;
    if (mbMirrorBall) {
        uv = mirrorBallTexCoord(ray.mDirection);
    } else if (mbRegularImage) {
        if (ray.getCounter(COUNT_DIFFUSE) != 0) return {}; // the picture sheds no light
        // Samples reach beyond the border of the image, where the picture goes on.
        const float2 film = {std::clamp(ray.mFilmPosition.x, 0.0f, 1.0f),
                             std::clamp(ray.mFilmPosition.y, 0.0f, 1.0f)};
        const float2 first = mCornerUVs[0], last = mCornerUVs[2];
        uv = first * float2{1 - film.x, 1 - film.y} + last * film;
        if (uv.x < 0 || uv.x > 1 || uv.y < 0 || uv.y > 1) return {};
    } else {
        uv = latLongTexCoord(ray.mDirection);
    }
    if (!ZYN_QEL_ASSERT(isFinite2(uv), "The texture coordinate isn't finite")) return kErrorColor;
    const FETCH_MODE mode = isPicture() ? CLAMP_UV : WRAP_U_CLAMP_V;
    const float4 texel = asTexture2D(mapForView(ray)).fetchTexel(uv, 0, mode);
    return shadeTexel(texel + mColorOffset, ray.mbRawBackground);
}

ShadedColor SphereMapBackground::shadeReflection(const float4& direction, bool unscaled) const {
    if (!showsImage()) return mConstantColor;

    const float2 uv = mbMirrorBall ? mirrorBallTexCoord(direction) : latLongTexCoord(direction);
    if (!ZYN_QEL_ASSERT(isFinite2(uv), "The texture coordinate isn't finite")) return kErrorColor;
    // The offset's alpha only matters where the image itself is visible.
    const float4 offset = {mColorOffset.x, mColorOffset.y, mColorOffset.z, 0};
    const float4 texel = mpPrepared ? mpPrepared->getSampler().getCellColor(uv)
                                    : asTexture2D(*mpBoundMap).fetchTexel(uv, 0, WRAP_U_CLAMP_V);
    return shadeTexel(texel + offset, unscaled);
}

ShadedColor SphereMapBackground::getDiffuseColor(const float4& normal) const {
    if (!mDiffuseLight) return mConstantColor;
    const float4 mapNormal = normalize(TransformDirection(mEnvironmentTransform, normal));
    const float4 light = mDiffuseLight->evaluateIrradianceMatrix(mapNormal);
    return ShadedColor::fromRGBA(light * mTint.toRGBA() * mfBrightness);
}

float2 SphereMapBackground::latLongTexCoord(const float4& direction) const {
    return directionToTexCoord(mEnvironmentTransform * direction);
}

float2 SphereMapBackground::mirrorBallTexCoord(const float4& direction) const {
    const float4 unit = normalize(direction, 1e-20f, direction);
    const float4 turned = mEnvironmentTransform * -unit;
    const float4 mapDirection = normalize(turned, FLT_MIN, turned);
    if (mbLightProbe) return EnvTexture2DSampler::directionToAngularMap(mapDirection);

    // The ball's normal is half-way between the distant camera and the reflected direction.
    const float4 halfway = mapDirection + float4(0, 0, 1, 0);
    const float4 normal = normalize(halfway, 1e-11f, halfway);
    return {0.5f * normal.x + 0.5f, 0.5f * normal.y + 0.5f};
}

const Texture& SphereMapBackground::mapForView(const Ray& ray) const {
    constexpr int kMapsInUse = 16; // of those that can be set
    const bool hasMap = ray.mnViewCount > 0 && ray.mnView >= 0 && ray.mnView < kMapsInUse &&
                        mpMultiMaps[ray.mnView];
    return hasMap ? *mpMultiMaps[ray.mnView] : *mpEnvironmentMap;
}

ShadedColor SphereMapBackground::shadeTexel(const float4& texel, bool unscaled) const {
    float4 color = texel * mImageTint * texel.w + mBackdropColor.toRGBA() * (1 - texel.w);
    if (!unscaled) color *= mTint.mColor * mfBrightness;
    return {{color.x, color.y, color.z, 0}, {1, 1, 1, 0}};
}

} // namespace ZYN
