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
float4 pointOnDisk(float u, float v, float radius) {
    const float a = 2 * u - 1, b = 2 * v - 1;
    if (radius == 0 || (a == 0 && b == 0)) return float4(0.0f);

    // The larger one is the distance from the centre. The other one's share of it is the angle to
    // that axis, in eighths of a turn.
    const bool wide = std::fabs(a) > std::fabs(b);
    const float distance = (wide ? a : b) * radius, angle = (wide ? b / a : a / b) / 4;
    const float4 sines = sineOfHalfTurns({angle, 0.5f - angle, 0, 0});
    const float along = distance * sines.y, aside = distance * sines.x;
    return wide ? float4(along, aside, 0, 0) : float4(aside, along, 0, 0);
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

    const float4 onDisk = pointOnDisk(u, v, mfRadius);
    if (onDisk.x != 0 || onDisk.y != 0) { // the samples of a hard light lie at its centre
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
