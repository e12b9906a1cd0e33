// J. Arvo, "Stratified Sampling of Spherical Triangles" (1995). Uses double precision, because the
// angles of a small and distant triangle almost cancel out.
#include "zyn/samplers/SphericalTriangle.h"

#include <algorithm>
#include <cmath>

namespace ZYN {
namespace {

struct Double3 {
    double x, y, z;
};

Double3 operator+(const Double3& a, const Double3& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
Double3 operator-(const Double3& a, const Double3& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
Double3 operator*(const Double3& a, double s) { return {a.x * s, a.y * s, a.z * s}; }
double dot(const Double3& a, const Double3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
double length(const Double3& v) { return std::sqrt(dot(v, v)); }

Double3 cross(const Double3& a, const Double3& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

Double3 unit(const Double3& v) {
    const double squared = dot(v, v);
    return squared < 1e-22 ? Double3{0, 0, 0} : v * (1 / std::sqrt(squared));
}

Double3 between(const float4& from, const float4& to) {
    return {double(to.x) - from.x, double(to.y) - from.y, double(to.z) - from.z};
}

// The unit vector with this cosine to `axis`, in the half-plane of `side`.
Double3 onArc(const Double3& axis, const Double3& side, double cosine) {
    cosine = std::clamp(cosine, -1.0, 1.0);
    const Double3 across = unit(side - axis * dot(side, axis));
    return axis * cosine + across * std::sqrt(1 - cosine * cosine);
}

// Cuts the fraction u off the spherical triangle, along a line through b, and picks a point on that
// line.
Double3 pointInside(const Double3& a, const Double3& b, const Double3& c, double area, double u,
                    double v) {
    const Double3 planeAB = unit(cross(a, b)), planeCA = unit(cross(c, a));
    const double cosA = -dot(planeAB, planeCA), sinA = length(cross(planeAB, planeCA));
    const double cosCut = std::cos(area * u), sinCut = std::sin(area * u);

    const double s = sinCut * cosA - cosCut * sinA, t = cosCut * cosA + sinCut * sinA;
    const double p = t - cosA, q = s + sinA * dot(a, b);
    const double cosine = ((q * t - p * s) * cosA - q) / ((q * s + p * t) * sinA);
    const Double3 cut = onArc(a, c, cosine);
    return onArc(b, cut, 1 - v * (1 - dot(cut, b)));
}

} // namespace

float SampleSphericalTriangle(const float4* const vertices[3], const float4& point, float u,
                              float v, TrianglePlace* out) {
    const Double3 a = between(point, *vertices[0]), b = between(point, *vertices[1]),
                  c = between(point, *vertices[2]);
    const double sizeA = length(a), sizeB = length(b), sizeC = length(c);
    const double volume = dot(a, cross(b, c));

    // The solid angle after Van Oosterom and Strackee.
    const double area =
        2 * std::atan2(std::fabs(volume), sizeA * sizeB * sizeC + dot(a, b) * sizeC +
                                              dot(a, c) * sizeB + dot(b, c) * sizeA);
    const Double3 direction = pointInside(unit(a), unit(b), unit(c), area, u, v);

    // The direction as a weighted sum of the three corners.
    const double partA = dot(direction, cross(b, c)), partB = dot(direction, cross(c, a)),
                 partC = dot(direction, cross(a, b));
    const double parts = partA + partB + partC;
    const double distance = volume / parts;
    if (!(area > 0 && distance > 0 && std::isfinite(distance))) return 0; // also for NaN

    out->mDirection = {float(direction.x), float(direction.y), float(direction.z), 0};
    out->mfDistance = static_cast<float>(distance);
    out->mWeights = {float(partA / parts), float(partB / parts)};
    return static_cast<float>(area / (2 * M_PI));
}

} // namespace ZYN
