#include "zyn/shaders/uber/RoughSurface.h"

#include <algorithm>
#include <cmath>

#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/lighting/ReflectRefract.h"
#include "zyn/samplers/UtilsSampling.h"

namespace ZYN {
namespace {

// The sky's light is known in cells about as wide as this.
constexpr float kFinestDeviation = 0.02f;

// Rougher mirrors send many rays further than a right angle from their axis, where highlights end.
// So their directions are drawn around one that is closer to the normal.
constexpr float kWidestHighlight = 0.5f;

float lobeExponent(float deviation) { return 1 / (deviation * deviation); }

// The sky's light above the limit from the direction that `draw` makes of a sky and two random
// numbers.
template <typename Draw>
float4 gatherSun(const ShadingFrame& frame, const Sky& sky, bool behindScene, const float4& axis,
                 const Draw& draw) {
    if (!sky.mayHaveSun()) return float4(0.0f);
    const BackgroundShader& shown = *sky.mpBackground;
    const DrawnDirection drawn =
        draw(shown, frame.mContext.mpIntegrator[1]->sample2DForRay(frame.mRay));
    if (!(drawn.mfWeight > 0)) return float4(0.0f);
    const float4 light = shown.shadeReflection(drawn.mDirection, sky.mbRaw).mColor;
    const float4 rest = Max(light - float4(Ray::kBrightestSource), float4(0.0f));
    // To the side of the surface on which the axis is.
    const float side = Dot4(axis, frame.mGeometricNormal);
    if (isBlack(rest) || !(Dot4(drawn.mDirection, frame.mGeometricNormal) * side > 0))
        return float4(0.0f);

    float4 arriving = rest * drawn.mfWeight;
    if (behindScene) {
        Ray toSun(frame.mPosition, drawn.mDirection);
        toSun.inheritSample(frame.mRay);
        toSun.mfTMax = 1e8f;
        arriving *= frame.mContext.traceTransparentShadowRay(toSun);
    }
    arriving = frame.mRay.limitSource(arriving);
    return {arriving.x, arriving.y, arriving.z, 0};
}

// How often the bent normal mirrors the view into a direction, per solid angle. At a low angle that
// draws a light out into a streak.
float mirrorDensity(const ShadingFrame& frame, float deviation, const float4& direction) {
    const float4 half = normalize(frame.mView + direction);
    const float cosine = Dot4(frame.mMeanNormal, half), tilt = Dot4(frame.mView, half);
    const float height = Dot4(frame.mMeanNormal, direction);
    if (!(cosine > 0 && tilt > 0 && height > 0)) return 0;

    const float variance = deviation * deviation / 4, squared = cosine * cosine;
    const float normals =
        std::exp((1 - 1 / squared) / (2 * variance)) / (2 * kPi * variance * squared * cosine);
    // The surface's own bumps hide what is near its horizon. Otherwise the light would end at the
    // horizon of each flat face.
    const float open = std::min(2 * cosine * height / tilt, 1.0f);
    return normals / (4 * tilt) * open;
}

} // namespace

float4 gatherMirroredSun(const ShadingFrame& frame, const Sky& sky, bool behindScene) {
    if (!(frame.mfRoughness > 0) || frame.diffuseDepth() > 0) return float4(0.0f);
    const float deviation = std::max(frame.mfRoughness, kFinestDeviation);
    const float exponent = lobeExponent(deviation);
    const float4 axis = reflect(frame.mView, frame.mMeanNormal);
    const float4 middle = deviation > kWidestHighlight ? normalize(axis + frame.mMeanNormal) : axis;
    const auto draw = [&](const BackgroundShader& shown, float2 sample) {
        DrawnDirection drawn = shown.samplePhong(sample.x, sample.y, middle, exponent);
        if (drawn.mfWeight > 0)
            drawn.mfWeight /= PhongLobe(Dot4(middle, drawn.mDirection), exponent);
        drawn.mfWeight *= kPi * mirrorDensity(frame, deviation, drawn.mDirection);
        return drawn;
    };
    return gatherSun(frame, sky, behindScene, axis, draw);
}

float4 gatherSunThroughGlass(const ShadingFrame& frame, const Sky& sky, const float4& axis,
                             float deviation) {
    const float exponent = lobeExponent(std::max(deviation, kFinestDeviation));
    return gatherSun(frame, sky, true, axis, [&](const BackgroundShader& shown, float2 sample) {
        DrawnDirection drawn = shown.samplePhong(sample.x, sample.y, axis, exponent);
        // The lobe is as bright as a highlight, which is a little more than its share.
        drawn.mfWeight *= (exponent + 1) / (exponent + 2);
        return drawn;
    });
}

} // namespace ZYN
