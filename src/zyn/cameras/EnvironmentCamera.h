#pragma once

#include "zyn/cameras/Camera.h"

namespace ZYN {

// The base of the cameras that look all around. The transformer places the eye and doesn't turn it:
// the image's directions are the world's.
class EnvironmentCamera : public Camera {
public:
    void update(int32_t width, int32_t height) override;
    void updateLensTerms(); // a part of update(): the lens, which no ray of theirs uses
    float4 viewDirection(const float4& point) const override { return point - mEye; }

protected:
    // Keeps the heights of a packet's places off the image's ends. The places lie close together,
    // so they are replaced as one.
    static float4 insideFilm(const float4& filmY);

    // Writes the rows that are the same for all rays.
    void setEye(RayPacket4* packet) const;

    float4 mEye = {0, 0, 0, 1};
    float mfNear = 0.001f;
    float mfFar = 10000;
    float mfLensRadius = 0;
};

} // namespace ZYN
