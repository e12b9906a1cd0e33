#pragma once

#include <vector>

#include "zyn/cameras/Camera.h"
#include "zyn/cameras/IMixedCamera.h"

namespace ZYN {

// For screens that send neighbouring pixels in different directions. All views are rendered in one
// pass, with no ray that no pixel shows. The transformers are those of the cameras.
class MixedCamera final : public virtual IMixedCamera, public Camera {
    ZYN_ASSET_TYPE(MixedCamera, Camera)

public:
    void setViews(std::span<const Ref<ICamera>> cameras, const Pattern& pattern) override;

    void update(int32_t width, int32_t height) override;
    float4 viewDirection(const float4& point) const override;
    bool hasSharpFocus() const override;
    bool mixesPixels() const override { return true; }
    void generatePacket(RayPacket4* packet, RenderContext& context, float eyeOffset) const override;

private:
    void generateRaysOfView(RayPacket4* packet, RenderContext& context, int view) const override;

    std::vector<Ref<Camera>> mViews;
    Pattern mPattern = {};
};

} // namespace ZYN
