#include "zyn/shaders/uber/RoughSurface.h"

#include <algorithm>

#include "zyn/backgrounds/BackgroundShader.h"

namespace ZYN {
namespace {

// The sky's light is known in cells about as wide as this.
constexpr float kFinestDeviation = 0.02f;

} // namespace

float4 gatherSun(const ShadingFrame& frame, const SeenSky& seen, const float4& axis,
                 float deviation) {
    const BackgroundShader* const sky = seen.mpSky;
    if (!sky || !sky->supportsImportanceSampling() || sky->isConstant()) return float4(0.0f);

    deviation = std::max(deviation, kFinestDeviation);
    const float exponent = 1 / (deviation * deviation);
    const float2 sample = frame.mContext.mpIntegrator[1]->sample2DForRay(frame.mRay);
    const DrawnDirection drawn = sky->samplePhong(sample.x, sample.y, axis, exponent);
    if (!(drawn.mfWeight > 0)) return float4(0.0f);
    const float4 light = sky->shadeReflection(drawn.mDirection, seen.mbRaw).mColor;
    const float4 rest = Max(light - float4(kBrightestBent), float4(0.0f));
    // To the side of the surface on which the axis is.
    const float side = Dot4(axis, frame.mGeometricNormal);
    if (isBlack(rest) || !(Dot4(drawn.mDirection, frame.mGeometricNormal) * side > 0))
        return float4(0.0f);

    Ray toSun(frame.mPosition, drawn.mDirection);
    toSun.inheritSample(frame.mRay);
    toSun.mfTMax = 1e8f;
    // The lobe of samplePhong is as bright as a highlight, which is a little more than its share.
    const float weight = drawn.mfWeight * (exponent + 1) / (exponent + 2);
    const float4 arriving = rest * frame.mContext.traceTransparentShadowRay(toSun) * weight;
    return {arriving.x, arriving.y, arriving.z, 0};
}

} // namespace ZYN
