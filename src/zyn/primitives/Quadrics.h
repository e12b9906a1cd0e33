// Intersects rays with balls and tubes. Coordinates are floats, but the quadratic equations are
// solved in doubles: a thin tube far from the eye is a tiny difference of large squares.
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

#include "math/QelVectorDouble.h"
#include "zyn/ray/FaceFlag.h"
#include "zyn/ray/Primitive.h"
#include "zyn/ray/Ray.h"

namespace ZYN {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

// The two distances at which a line crosses a surface; none initially.
struct Crossings {
    double mEntry = kInfinity;
    double mExit = -kInfinity;

    bool isMiss() const { return mEntry > mExit; }
};

// Solves a t^2 + 2 b t + c = 0, whose left side is negative inside the shape. For a < 0 that is
// before the exit and after the entry.
inline Crossings SolveQuadric(double a, double b, double c) {
    const double discriminant = b * b - a * c;
    if (!(discriminant >= 0)) return {};
    const double root = std::sqrt(discriminant);
    return {(-b - root) / a, (-b + root) / a};
}

// The first entry into a shape and the last exit from it, over all parts of the shape.
struct HitSpan {
    double mFirst = kInfinity;
    double mLast = -kInfinity;

    void add(const Crossings& crossings) {
        mFirst = std::min(mFirst, crossings.mEntry);
        mLast = std::max(mLast, crossings.mExit);
    }

    // For a ray that begins on the surface: whether it goes on inside.
    bool beginsAtEntry() const { return std::abs(mFirst) < std::abs(mLast); }
};

// Moves the ray's far end to the distance if it is in the ray's interval.
inline bool AcceptHit(double distance, Ray* ray) {
    if (!(ray->mfTMin <= distance && distance < ray->mfTMax)) return false;
    ray->mfTMax = static_cast<float>(distance);
    return true;
}

// Tries the entry before the exit. With `cull` the inside of a shape can't be hit. A ray that
// leaves the shape's own surface can only meet the other side of it.
inline bool AcceptHit(const Primitive& shape, const HitSpan& span, bool cull, Ray* ray) {
    const bool leaves = &shape == ray->mpSkip;
    if (!leaves && AcceptHit(span.mFirst, ray)) return true;
    return !cull && (!leaves || span.beginsAtEntry()) && AcceptHit(span.mLast, ray);
}

// Whether rays of this kind can hit the primitive.
inline bool IsSeenBy(const Primitive& primitive, const Ray& ray) {
    if (primitive.mFlags & FACE_HIDDEN) return false;
    const uint32_t kind = ray.getKind();
    const bool wantsBlockers = kind == 1 || kind == RAY_SHADOW;
    return !wantsBlockers || primitive.mFlags & FACE_CASTS_SHADOWS;
}

} // namespace ZYN
