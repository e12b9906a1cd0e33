// J. Arvo, "Stratified Sampling of Spherical Triangles" (1995), with the tangents of half angles.
// They need neither the triangle's angles nor its planes, and stay exact when it is small and
// distant. Lengths and products use double precision for the same reason.
#include "zyn/samplers/SphericalTriangle.h"

#include <cmath>

#include "math/QelVectorDouble.h"
#include "zyn/math/HalfTurns.h"

namespace ZYN {
namespace {

QelDouble3 between(const float4& from, const float4& to) {
    return QelDouble3(to) - QelDouble3(from);
}

} // namespace

float SampleSphericalTriangle(const float4* const vertices[3], const float4& point, float u,
                              float v, TrianglePlace* out) {
    const QelDouble3 toA = between(point, *vertices[0]), toB = between(point, *vertices[1]),
                     toC = between(point, *vertices[2]);
    const double perA = 1 / std::sqrt(Dot(toA, toA)), perB = 1 / std::sqrt(Dot(toB, toB)),
                 perC = 1 / std::sqrt(Dot(toC, toC));
    const QelDouble3 a = toA * perA, b = toB * perB, c = toC * perC;
    const double ab = Dot(a, b), bc = Dot(b, c), ca = Dot(c, a);

    // Half the solid angle after Van Oosterom and Strackee. In half turns, it is the fraction of a
    // hemisphere.
    const double volume = std::fabs(Dot(a, Cross(b, c)));
    const float fraction = angleInHalfTurns(float4(static_cast<float>(volume)),
                                            float4(static_cast<float>(1 + ab + bc + ca)))
                               .x;

    // The arc from b to the point d between a and c cuts the share u off the triangle.
    const float cut = u * fraction;
    const float4 turned = sineOfHalfTurns({cut, 0.5f - cut, 0, 0}); // sine and cosine
    // `ratio` is the tangent of half the arc from a to d, divided by the sine of that from a to c.
    const double ratio = turned.x * (1 + ab) / (turned.y * volume - turned.x * (bc - ca * ab));
    const double scale = 2 / (1 + ratio * ratio * (1 - ca * ca));
    const double ofC = ratio * scale, ofA = scale - 1 - ofC * ca;

    // The direction lies on that arc. Its height above the plane across b is uniform.
    const double bd = ofA * ab + ofC * bc;
    const double height = 1 - v * (1 - bd);
    const double ofD = std::sqrt(v * (1 + height) / (1 + bd));

    // As a weighted sum of the three corners.
    const double partA = ofD * ofA * perA, partB = (height - ofD * bd) * perB,
                 partC = ofD * ofC * perC;
    const double distance = 1 / (partA + partB + partC);
    if (!(volume > 0 && fraction > 0 && distance > 0 && std::isfinite(distance)))
        return 0; // also for NaN

    const QelDouble3 direction = toA * partA + toB * partB + toC * partC;
    out->mDirection = {float(direction.x), float(direction.y), float(direction.z), 0};
    out->mfDistance = static_cast<float>(distance);
    out->mWeights = {float(partA * distance), float(partB * distance)};
    return fraction;
}

} // namespace ZYN
