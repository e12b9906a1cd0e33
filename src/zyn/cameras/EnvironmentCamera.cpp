/*
 * Supplies what the cameras that see all around share: the eye, the lens radius and the packet
 * rows that are equal for four rays.
 */
#include "zyn/cameras/EnvironmentCamera.h"

#include "zyn/ray/RayPacket4.h"

namespace ZYN {

// Compares the lanes like the digits of a number: the last one that differs decides.
static bool IsLess(const float4& a, const float4& b) {
    // Bit i of a mask stands for lane i, so the highest differing lane outweighs the rest: less in
    // lane 3 alone gives 8, greater in lanes 0 to 2 gives 7, and a counts as less.
    return _mm_movemask_ps(_mm_cmplt_ps(a, b)) > _mm_movemask_ps(_mm_cmplt_ps(b, a));
}

float4 EnvironmentCamera::insideFilm(const float4& filmY) {
    const float4 lowest(1e-6f);
    const float4 highest(0.999999f);
    if (!IsLess(filmY, highest)) return highest;
    return IsLess(filmY, lowest) ? lowest : filmY;
}

void EnvironmentCamera::update(int32_t, int32_t) {
    mEye = getMatrix()[3];
    updateLensTerms();
}

void EnvironmentCamera::updateLensTerms() {
    mfLensRadius = mfFocusDistance * 0.5f * mfFocalBlur;
    if (mfLensRadius != 0) prepareAperture();
}

void EnvironmentCamera::setEye(RayPacket4* packet) const {
    for (int axis = 0; axis < 3; ++axis)
        packet->mEyePoint[axis] = float4(mEye[axis]);
    packet->mEyePoint[3] = float4(1.0f);
    packet->mFootprintBase = packet->mFootprintSpread = float4(0.0f);
}

} // namespace ZYN
