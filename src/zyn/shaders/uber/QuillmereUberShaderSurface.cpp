// From a hit to a colour.
#include "base/QelTemporarily.h"
#include "zyn/lighting/LightCollection.h"
#include "zyn/lighting/PhongBRDF.h"
#include "zyn/ray/FaceFlag.h"
#include "zyn/ray/TransformedGeometry.h"
#include "zyn/shaders/QuillmereFaceIDShader.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {
namespace {

constexpr int kDeepestRay = 50;

// Highlights show finer detail than the colours below them.
constexpr float kHighlightFootprint = 0.125f;

bool anyBelow(const float4& color, float limit) {
    return color.x < limit || color.y < limit || color.z < limit;
}
bool allBelow(const float4& color, float limit) {
    return color.x < limit && color.y < limit && color.z < limit;
}

bool hasVolume(const HitAttributes& hit) {
    return hit.mpGeometry && hit.mpGeometry->getGeometryUserRef();
}

} // namespace

ShadedColor QuillmereUberShader::shade(const Ray& ray, const HitAttributes& hit,
                                       RenderContext& context) const {
    if (hit.mnFaceFlags & FACE_NOT_RENDERED) return context.lookPastScene(ray);
    // The bits of an id aren't a number, so nothing below may change them.
    if (mbRenderFaceIDs) {
        if (!(hit.mnFaceFlags & FACE_SHADOW_CATCHER)) return {getFaceIDColor(hit), {1, 1, 1, 0}};
        return ray.mbOnlySurface ? ShadedColor() : context.lookBehind(ray, hit.mPosition);
    }
    if (ray.mnDepth > kDeepestRay) return {};

    const auto look = [&] {
        const ShadedColor surface = shadeSurface(ray, hit, context);
        return ray.getKind() == RAY_SEES ? shadeVolumes(surface, ray, hit, context) : surface;
    };
    ShadedColor result = look();
    const auto isSound = [&] { return isFinite4(result.mColor) && isFinite4(result.mOpacity); };
    if (!isSound()) {
        // Usually just an unlucky random number. Otherwise black, since a NaN would stay in the
        // image forever. Surfaces seen from here don't look again as well: behind ten panes that
        // would be a thousand looks.
        if (!context.mbLooksAgain) {
            const QelTemporarily<bool> again(context.mbLooksAgain, true);
            result = look();
        }
        if (!isSound()) result = {float4(0.0f), {1, 1, 1, 0}};
    }
    // Otherwise the surface's own colour already has the tint.
    const bool tintResult = mbIncludeFaceRepairType && getRepairTypeColor(hit).meanOpacity() < 0;
    return tintResult ? tintRepairType(result, hit) : result;
}

ShadedColor QuillmereUberShader::shadeSurface(const Ray& ray, const HitAttributes& hit,
                                              RenderContext& context) const {
    const uint32_t kind = ray.getKind();
    const float footprint = textureFootprint(ray, hit);
    const bool catches = kind == RAY_SEES && hit.mnFaceFlags & FACE_SHADOW_CATCHER;
    if (mpUnlitDiffuseTexture && !catches)
        return ShadedColor::fromRGBA(getUnlitColor(hit.texCoord(), footprint));
    if (kind == RAY_EMISSION)
        return ShadedColor::fromRGBA(isEmissive()
                                         ? getEmission(hit.texCoord(), footprint, hit, context)
                                         : float4(0, 0, 0, 1));
    if (catches) return ShadedColor::fromRGBA(shadeShadowCatcher(ray, hit, context));

    if (kind == RAY_SHADOW) return shadeShadowRay(ray, hit);

    ShadingFrame frame = computeShadingFrame(ray, hit, context, true, mbFlatShading);
    frame.mbPerturbed = true;
    bool transparent = mTransparency.x > 0 || mTransparency.y > 0 || mTransparency.z > 0;
    if (hasVolume(hit)) return addTransmission({}, frame, transparent, float4(0.0f));

    const float4 opacity = mOpacityMap ? sampleOpacity(hit.texCoord(), footprint, frame.filter())
                                       : float4(1.0f) - mTransparency;
    transparent = transparent || anyBelow(opacity, 0.999f);
    // Where only the things behind are visible, light needn't be gathered.
    if (allBelow(opacity, 0.001f)) return addTransmission({}, frame, true, float4(0.0f));

    PhongBRDF brdf;
    brdf.mDiffuse = getSurfaceColor(ray, hit);
    fillHighlight(frame, &brdf);
    const float4 light = gatherLight(&frame, &brdf);
    const ShadedColor surface = {{light.x, light.y, light.z, 0},
                                 {opacity.x, opacity.y, opacity.z, 0}};
    if (transparent) return addTransmission(surface, frame, true, surface.mOpacity);
    return {surface.mColor, {1, 1, 1, 0}};
}

// Coloured glass tints the light that passes it, the more so the less light passes.
ShadedColor QuillmereUberShader::shadeShadowRay(const Ray& ray, const HitAttributes& hit) const {
    if (isBlack(mTransparency) && !mOpacityMap) return {float4(0.0f), {1, 1, 1, 0}};
    const float4 all(1.0f);
    const float4 color = getSurfaceColor(ray, hit);
    const float4 passes = all - getOpacity(hit.texCoord(), textureFootprint(ray, hit));
    const float4 blocked = all - passes * (color + passes * (all - color));
    return {float4(0.0f), {blocked.x, blocked.y, blocked.z, 0}};
}

float4Result QuillmereUberShader::getSurfaceColor(const Ray& ray, const HitAttributes& hit) const {
    const float4 color =
        mDiffuseMap ? sampleDiffuse(hit.texCoord(), textureFootprint(ray, hit), texelFilter(ray))
                    : mDiffuse;
    const bool tinted = mbIncludeFaceRepairType && getRepairTypeColor(hit).meanOpacity() > 0;
    return tinted ? tintRepairTypeRGBA(color, hit) : color;
}

void QuillmereUberShader::fillHighlight(const ShadingFrame& frame, PhongBRDF* brdf) const {
    const float2 uv = frame.mHit.texCoord();
    const float footprint = frame.footprint() * kHighlightFootprint;
    brdf->mSpecular = mSpecularMap ? sampleSpecular(uv, footprint, frame.filter()) : mSpecular;
    brdf->mfShininess =
        mShininessMap ? sampleShininess(uv, footprint, frame.filter()) : mfShininess;
    brdf->mfCutoff = mShininessMap ? 0 : mfCutoff;
}

// Most of the noise of a path comes from the light of other surfaces. So a path that counts in full
// looks around more than once; what is known about the surface serves all of these rays.
float4Result QuillmereUberShader::gatherInterreflection(const ShadingFrame& frame,
                                                        const PhongBRDF& brdf) const {
    if (!mbDiffuseInterreflection && !mbPhongInterreflection) return float4(0.0f);
    if (frame.mRay.mfWeight < 1) {
        if (!frame.gathers()) return float4(0.0f);
        return addInterreflection(frame, brdf) * (1 / frame.gatherChance());
    }
    constexpr uint32_t kLooks = 2; // more take as much longer as they are cleaner
    Ray path = frame.mRay;
    const ShadingFrame again = frame.seenAlong(path);
    float4 sum(0.0f);
    for (uint32_t look = 0; look < kLooks; ++look) {
        path.mnPass = kLooks * frame.mRay.mnPass + look; // each has samples of its own
        sum += addInterreflection(again, brdf);
    }
    return sum * (1.0f / kLooks);
}

// All light that leaves the surface towards the viewer.
float4Result QuillmereUberShader::gatherLight(ShadingFrame* frame, PhongBRDF* brdf) const {
    const HitAttributes& hit = frame->mHit;
    const bool primary = frame->diffuseDepth() == 0;
    frame->liftPosition();
    ShadowOrigin origin = {frame->mPosition, true};
    LightTerms terms;
    terms.mbShadows = hit.mnFaceFlags & FACE_RECEIVES_SHADOWS;

    float4 sum(0.0f);
    addLights(hit.mpLightCollection, *frame, &origin, *brdf, terms, primary, &sum);
    if (static_cast<int>(frame->diffuseDepth()) < mnIrradianceMaxBounces)
        sum += gatherInterreflection(*frame, *brdf);
    if (primary) addLights(hit.mpSecondLightCollection, *frame, &origin, *brdf, terms, true, &sum);
    sum += addReflection(*frame, &origin, false);

    brdf->mAmbient = mAmbient;
    if (primary)
        brdf->mEmissive = frame->mRay.limitSource(
            getEmission(hit.texCoord(), frame->footprint(), hit, frame->mContext));
    return sum + brdf->evaluateAmbient();
}

} // namespace ZYN
