#pragma once

#include "zyn/math/Matrix4.h"

namespace ZYN {

// Three perpendicular unit axes, for turning sampled directions into the world.
struct OrthonormalFrame {
    float4 mX = {1, 0, 0, 0};
    float4 mY = {0, 1, 0, 0};
    float4 mZ = {0, 0, 1, 0};

    // z becomes the unit normal, which also determines x and y.
    void setFromNormal(const float4& normal);

    // The matrix that takes a direction from the frame into the world.
    Matrix4 toMatrix() const;
};

} // namespace ZYN
