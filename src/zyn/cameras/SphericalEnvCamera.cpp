/*
 * Turns image positions into rays and, separately, into the directions that bound a packet. For
 * the bounds, x is a longitude and y a latitude around the eye. For the rays, x picks the angle
 * within a fan and y the height of the fan's middle, while samples spread the starting points.
 */
#include "zyn/cameras/SphericalEnvCamera.h"

#include <algorithm>

#include "zyn/cameras/PacketFrustum4.h"
#include "zyn/ray/RayPacket4.h"

namespace ZYN {

static constexpr float kFanHeight = 79.75f; // that the image's height covers, with a margin
static constexpr float kJitterX = 4;        // how far the rays' starts are spread
static constexpr float kJitterY = 20;
static constexpr float kStepBack = 1000; // from the fan's middle to where the rays start

SphericalEnvCamera::SphericalEnvCamera() {
    addFloatParameter("Near", &mfNear);
    addFloatParameter("Far", &mfFar);
    addFloatParameter("Focus Distance", &mfFocusDistance);
    addFloatParameter("Focal Blur", &mfFocalBlur);
}

void SphericalEnvCamera::set(float radius, float nearPlane, float farPlane) {
    mfRadius = radius;
    mfNear = nearPlane;
    mfFar = farPlane;
    markChanged();
}

void SphericalEnvCamera::parameterChanged(int) { markChanged(); }

void SphericalEnvCamera::buildPacketFrustum(const float4& filmX, const float4& filmY,
                                            PacketFrustum4* out) const {
    const float4 height = insideFilm(filmY);
    float4 directions[3];
    for (int i = 0; i < 4; ++i) {
        const float longitude = 2 * kPi * filmX[i];
        // Height 0.5 gives latitude 0, and heights 0 and 1 stop just short of straight down and
        // up. At a pole itself the cosine would be 0, and corners of different longitudes would
        // fall together.
        const float latitude = 0.4999995f * (2 * kPi * height[i] - kPi); // not quite a pole
        directions[0][i] = mfNear * std::cos(latitude) * std::cos(longitude);
        directions[1][i] = mfNear * std::sin(latitude);
        directions[2][i] = mfNear * std::cos(latitude) * std::sin(longitude);
    }
    out->build(mEye, directions, false, 0);
}

void SphericalEnvCamera::generatePacket(RayPacket4* packet, RenderContext&, float) const {
    setEye(packet);
    packet->mDirection[0] = float4(0.0f);
    packet->mDirection[1] = (packet->mFilmX - float4(0.5f)) * 2;
    // Filters may ask for positions beyond the image's edge.
    const float4 squared = packet->mDirection[1] * packet->mDirection[1];
    // Position 0.8 gives the unit direction (0, 0.6, 0.8). At 1.1 the square is 1.44, and without
    // Max() the root would be NaN.
    packet->mDirection[2] = _mm_sqrt_ps(Max(float4(1.0f) - squared, float4(0.0f)));

    float4 u, v;
    for (uint32_t ray = 0; ray < 4; ++ray) {
        const float2 sample = mSamples.sample2DForPacket(*packet, ray);
        u[ray] = sample.x - 0.5f;
        v[ray] = sample.y - 0.5f;
    }
    const float4 height = (packet->mFilmY * 0.75f + float4(0.125f)) * kFanHeight;
    packet->mOrigin[0] = u * kJitterX;
    // The origin is a point near the fan's middle minus 1000 directions, so a ray passes that
    // point after 1000 lengths. Image heights 0 and 1 put the middle at about 10 and 70, before
    // the jitter.
    packet->mOrigin[1] = height + v * kJitterY - packet->mDirection[1] * kStepBack;
    packet->mOrigin[2] = packet->mDirection[2] * -kStepBack;
}

} // namespace ZYN
