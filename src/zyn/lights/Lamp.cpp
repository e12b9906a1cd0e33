#include "zyn/lights/Lamp.h"

#include <cmath>

#include "zyn/lights/IPointLight.h"
#include "zyn/lights/ISpotLight.h"
#include "zyn/math/HalfTurns.h"
#include "zyn/math/OrthonormalFrame.h"

namespace ZYN {
namespace {

// Maps the unit square to a disk so that neighbours stay neighbours: concentric squares become
// rings.
float2 pointOnDisk(float u, float v, float radius) {
    const float square[] = {2 * u - 1, 2 * v - 1};
    // The larger one is the distance from the centre. The other one's share of it is the angle to
    // that axis, in eighths of a turn. Which one it is can't be foreseen, so there is no branch.
    const int axis = std::fabs(square[0]) > std::fabs(square[1]) ? 0 : 1;
    const float distance = square[axis];
    if (distance == 0) return {0, 0};
    constexpr float kAxes[] = {0, 0.5f}, kEighths[] = {0.25f, -0.25f}; // in half turns
    const float angle = kAxes[axis] + kEighths[axis] * (square[axis ^ 1] / distance);
    const float4 sines = sineOfHalfTurns(_mm_setr_ps(angle, 0.5f - angle, 0, 0));
    return {distance * radius * sines.y, distance * radius * sines.x};
}

} // namespace

float smoothStep(float low, float high, float x) {
    if (x <= low) return 0;
    if (x >= high) return 1;
    const float t = (x - low) / (high - low);
    return t * t * (3 - 2 * t);
}

template <class Interface>
LightSample Lamp<Interface>::illuminate(float u, float v, const ShadingPoint& point, int) const {
    float4 toPlace = mPosition - point.mPosition;
    if (!(Dot4(toPlace, toPlace) > 0)) return {float4(0.0f), 0, float4(0.0f)};

    if (!isPointLike()) {
        const float2 onDisk = pointOnDisk(u, v, mfRadius);
        OrthonormalFrame frame;
        frame.setFromNormal(toPlace);
        toPlace += frame.mX * onDisk.x + frame.mY * onDisk.y;
    }
    return {normalize(toPlace), length(toPlace), mPremultipliedColor};
}

template <class Interface>
float Lamp<Interface>::getDistanceFalloff(float distance) const {
    if (!(mAttenuation.x > 0)) return 1;
    return 1 - smoothStep(mAttenuation.y, mAttenuation.z, distance);
}

template class Lamp<IPointLight>;
template class Lamp<ISpotLight>;

} // namespace ZYN
