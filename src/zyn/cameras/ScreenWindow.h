#pragma once

#include "zyn/math/Matrix4.h"

namespace ZYN {

// A camera's window in its own space. The image's first row is at the bottom: a bottom above the
// top turns the image upside down.
struct ScreenWindow {
    float mfLeft, mfRight, mfBottom, mfTop;
};

// The same rectangle in the world, as a corner and two edges. The corner is a point, or a direction
// from the eye.
struct PlacedWindow {
    float4 mLowerLeft, mRight, mUp;

    PlacedWindow() = default;

    // The window is that far in front of the camera; w is 1 for a point and 0 for a direction.
    PlacedWindow(const ScreenWindow& window, float distance, float w, const Matrix4& matrix)
        : mLowerLeft(matrix * float4{window.mfLeft, window.mfBottom, -distance, w}),
          mRight(matrix[0] * (window.mfRight - window.mfLeft)),
          mUp(matrix[1] * (window.mfTop - window.mfBottom)) {}

    float4 at(float filmX, float filmY) const { return mLowerLeft + mRight * filmX + mUp * filmY; }

    // One component of four places at once.
    float4 component(int axis, const float4& filmX, const float4& filmY) const {
        return float4(mLowerLeft[axis]) + filmX * mRight[axis] + filmY * mUp[axis];
    }
};

} // namespace ZYN
