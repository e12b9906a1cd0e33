#pragma once

#include "zyn/cameras/Camera.h"

namespace ZYN {

// Base of the cameras that see all around. The transformer only moves the eye: the image's
// directions are the world's.
class EnvironmentCamera : public Camera {
public:
    void update(int32_t width, int32_t height) override;
    void updateLensTerms(); // a part of update(): the lens, which no ray of theirs uses
    float4 viewDirection(const float4& point) const override { return point - mEye; }

protected:
    // Keeps a packet's heights away from the image's ends. The positions are close together, so all
    // are replaced at once.
    static float4 insideFilm(const float4& filmY);

    // Writes the rows that all rays share.
    void setEye(RayPacket4* packet) const;

    float4 mEye = {0, 0, 0, 1};
    float mfNear = 0.001f;
    float mfFar = 10000;
    float mfLensRadius = 0;
};

} // namespace ZYN
