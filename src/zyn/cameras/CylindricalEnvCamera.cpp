/*
 * Maps the horizontal film position to an angle around the z axis and the vertical one to a height
 * on the cylinder. Directions are scaled by the near distance, so eye plus direction is the ray's
 * origin. The rays and their bounding planes both come from directionsAt(), and both start from
 * the eye that the last update() stored.
 */
#include "zyn/cameras/CylindricalEnvCamera.h"

#include "zyn/cameras/PacketFrustum4.h"
#include "zyn/ray/RayPacket4.h"

namespace ZYN {

CylindricalEnvCamera::CylindricalEnvCamera() {
    addFloatParameter("Field Of View Degrees", &mfFieldOfView);
    addFloatParameter("Near", &mfNear);
    addFloatParameter("Far", &mfFar);
    addFloatParameter("Focal Depth", &mfFocusDistance);
    addFloatParameter("Focal Blur", &mfFocalBlur);
}

void CylindricalEnvCamera::set(float fieldOfView, float nearPlane, float farPlane) {
    mfFieldOfView = fieldOfView;
    mfNear = nearPlane;
    mfFar = farPlane;
    markChanged();
}

void CylindricalEnvCamera::parameterChanged(int) {
    // Twice the tangent of half the angle: 90 degrees give 2 * tan(45 degrees) = 2.
    mfHeight = 2 * std::tan(mfFieldOfView * (kPi / 360));
    markChanged();
}

void CylindricalEnvCamera::directionsAt(const float4& filmX, const float4& filmY,
                                        float4 out[3]) const {
    for (int i = 0; i < 4; ++i) {
        // Film x runs clockwise seen from +z: 0 looks along +x, 0.25 along -y and 0.5 along -x.
        const float angle = 2 * kPi * filmX[i];
        out[0][i] = mfNear * std::cos(angle);
        out[1][i] = mfNear * -std::sin(angle);
    }
    // The middle of the film, 0.5, is the horizon; 0 and 1 lie half the cylinder's height below
    // and above it.
    out[2] = (filmY - float4(0.5f)) * (mfHeight * mfNear);
}

void CylindricalEnvCamera::buildPacketFrustum(const float4& filmX, const float4& filmY,
                                              PacketFrustum4* out) const {
    float4 directions[3];
    directionsAt(filmX, insideFilm(filmY), directions);
    out->build(mEye, directions, false, 0);
}

void CylindricalEnvCamera::generatePacket(RayPacket4* packet, RenderContext&, float) const {
    setEye(packet);
    directionsAt(packet->mFilmX, packet->mFilmY, packet->mDirection);
    for (int axis = 0; axis < 3; ++axis)
        packet->mOrigin[axis] = packet->mEyePoint[axis] + packet->mDirection[axis];
}

} // namespace ZYN
