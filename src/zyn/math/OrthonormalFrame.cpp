#include "zyn/math/OrthonormalFrame.h"

#include <cmath>

namespace ZYN {
namespace {

// A vector perpendicular to v. It omits the smallest component, so that it isn't too short.
float4 perpendicularTo(const float4& v) {
    const float x = std::fabs(v.x), y = std::fabs(v.y), z = std::fabs(v.z);
    if (y > x && z > x) return {0, v.z, -v.y, 0};
    if (z > y) return {v.z, 0, -v.x, 0};
    return {v.y, -v.x, 0, 0};
}

} // namespace

void OrthonormalFrame::setFromNormal(const float4& normal) {
    mZ = normalize(normal);
    mX = normalize(Cross(mZ, perpendicularTo(mZ)));
    mY = normalize(Cross(mZ, mX));
}

Matrix4 OrthonormalFrame::toMatrix() const {
    return {{{mX.x, mX.y, mX.z, 0}, {mY.x, mY.y, mY.z, 0}, {mZ.x, mZ.y, mZ.z, 0}, {0, 0, 0, 1}}};
}

} // namespace ZYN
