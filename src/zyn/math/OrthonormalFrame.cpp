#include "zyn/math/OrthonormalFrame.h"

#include <cmath>

namespace ZYN {
namespace {

// A vector perpendicular to v. It omits the smallest component, so that it isn't too short.
float4 perpendicularTo(const float4& v) {
    const float x = std::fabs(v.x), y = std::fabs(v.y), z = std::fabs(v.z);
    if (y > x && z > x)
        return float4(_mm_shuffle_ps(v, v, _MM_SHUFFLE(3, 1, 2, 0))) * float4(0, 1, -1, 0);
    if (z > y) return float4(_mm_shuffle_ps(v, v, _MM_SHUFFLE(3, 0, 1, 2))) * float4(1, 0, -1, 0);
    return float4(_mm_shuffle_ps(v, v, _MM_SHUFFLE(3, 2, 0, 1))) * float4(1, -1, 0, 0);
}

} // namespace

void OrthonormalFrame::setFromNormal(const float4& normal) {
    mZ = normalize(normal);
    const float4 side = normalize(perpendicularTo(mZ));
    mX = Cross(mZ, side); // both are at right angles and have unit length
    if (mZ.w != 0) mX = normalize(mX);
    mY = -side;
}

Matrix4 OrthonormalFrame::toMatrix() const {
    return {{{mX.x, mX.y, mX.z, 0}, {mY.x, mY.y, mY.z, 0}, {mZ.x, mZ.y, mZ.z, 0}, {0, 0, 0, 1}}};
}

} // namespace ZYN
