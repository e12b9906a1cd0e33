// The invisible ground: models throw their shadows and mirror images on it, over the photograph
// that lies behind.
#include <algorithm>

#include "zyn/lighting/LightCollection.h"
#include "zyn/lighting/PhongBRDF.h"
#include "zyn/ray/FaceFlag.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {
namespace {

// How often such surfaces show each other. Each image holds all the others, so a few of them would
// take forever.
constexpr uint32_t kMostInGround = 3;

float sumOf(const float4& color) { return color.x + color.y + color.z; }
bool anyPositive(const float4& color) { return color.x > 0 || color.y > 0 || color.z > 0; }

// A white surface shows all the light that arrives.
PhongBRDF white() {
    PhongBRDF brdf;
    brdf.mSpecular = brdf.mAmbient = float4(0.0f);
    brdf.mfShininess = brdf.mfCutoff = 0;
    return brdf;
}

} // namespace

float4 QuillmereUberShader::shadeShadowCatcher(const Ray& ray, const HitAttributes& hit,
                                               RenderContext& context) const {
    float4 front(0.0f);
    // Other surfaces take no light from it.
    if (ray.getCounter(COUNT_DIFFUSE) == 0 && hit.mnFaceFlags & FACE_RECEIVES_SHADOWS) {
        ShadingFrame frame = computeShadingFrame(ray, hit, context, false, false);
        frame.liftPosition();
        frame.mbPerturbed = true;
        ShadowOrigin mirrorOrigin = {frame.mPosition, true};
        const float4 shadow = getShadowTint(&frame);
        float4 mirrored(0.0f);
        if (anyPositive(mSpecular) && ray.mnInGround < kMostInGround)
            mirrored = addReflection(frame, &mirrorOrigin, true) * mSpecular;
        front = overRGBA(mirrored, shadow);
    }
    // Even a catcher that shows no shadows is no hole in the picture.
    if (front.w >= 0.999f || ray.mbOnlySurface) return front;
    return overRGBA(front, context.lookBehind(ray, hit.mPosition).toRGBA());
}

// Compares the light that arrives with what would arrive if nothing stood in the way.
float4 QuillmereUberShader::getShadowTint(ShadingFrame* frame) const {
    const float strength = 1 - sumOf(mTransparency) / 3;
    if (strength == 0 || !frame->mHit.mpLightCollection) return float4(0.0f);

    const PhongBRDF brdf = white();
    const LightTerms shadowed = {true, true, false}, open = {false, true, false};
    ShadowOrigin origin = {frame->mPosition};
    float4 arriving(0.0f), unshadowed(0.0f);
    for (const Light* light : *frame->mHit.mpLightCollection) {
        light->addContribution(*frame, &origin, brdf, shadowed, &arriving);
        // The lift that a low light asks for moves the point itself, for all that follows.
        frame->mPosition = origin.mPosition;
        // Both at the same height, which in a small scene is a good part of the way to a lamp.
        const bool raised = light->getCastsShadows();
        light->addContribution(raised ? Light::offSurface(*frame) : *frame, &origin, brdf, open,
                               &unshadowed);
    }

    if (!anyPositive(unshadowed)) return float4(0.0f);
    const float ambient = sumOf(mAmbient);
    const float all = sumOf(unshadowed) + ambient;
    if (all <= 1e-6f) return float4(0.0f);
    const float lit = std::clamp((sumOf(arriving) + ambient) / all, 0.0f, 1.0f);
    if (!(lit < 1)) return float4(0.0f);
    return {mDiffuse.x, mDiffuse.y, mDiffuse.z, (1 - lit) * strength};
}

} // namespace ZYN
