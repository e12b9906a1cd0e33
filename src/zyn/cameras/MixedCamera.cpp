/*
 * Looks up the camera of each ray's pixel in a repeating 8 x 8 pattern, then has
 * generateMixedPacket() of the base class call back into generateRaysOfView() for each distinct
 * camera. update() has to reach the member cameras before packets are made.
 */
#include "zyn/cameras/MixedCamera.h"

#include <algorithm>

#include "zyn/ray/RayPacket4.h"

namespace ZYN {

Ref<IMixedCamera> CreateMixedCamera() { return new MixedCamera; }

void MixedCamera::setViews(std::span<const Ref<ICamera>> cameras, const Pattern& pattern) {
    // An empty list fails here as well, since even the number 0 has no camera. Every number in an
    // accepted pattern is therefore a valid index into mViews.
    if (std::ranges::any_of(pattern, [&](uint8_t view) { return view >= cameras.size(); })) return;
    std::vector<Ref<Camera>> views;
    for (const Ref<ICamera>& camera : cameras)
        views.emplace_back(camera);
    // Tested before any member is assigned, so a refused call keeps the former cameras and pattern
    // together.
    if (std::ranges::any_of(views, [](const Ref<Camera>& view) { return !view; })) return;
    mViews = std::move(views);
    mPattern = pattern;
    markChanged();
}

void MixedCamera::update(int32_t width, int32_t height) {
    for (const Ref<Camera>& view : mViews)
        view->update(width, height);
}

float4 MixedCamera::viewDirection(const float4& point) const {
    return mViews.empty() ? float4(0.0f) : mViews.front()->viewDirection(point);
}

bool MixedCamera::hasSharpFocus() const {
    return std::ranges::all_of(mViews, [](const auto& view) { return view->hasSharpFocus(); });
}

void MixedCamera::generatePacket(RayPacket4* packet, RenderContext& context, float) const {
    if (mViews.empty()) return;
    packet->mnViewCount = static_cast<int32_t>(mViews.size());
    for (uint32_t ray = 0; ray < 4; ++ray) {
        const uint32_t pixel = packet->pixelOf(ray);
        const uint32_t x = packet->mnBlockX + pixel % 2, y = packet->mnBlockY + pixel / 2;
        // Pixel 3 of a packet at (8, 2) is the frame's pixel (9, 3) and takes entry 8 * 3 + 1 =
        // 25.
        packet->mnViews[ray] = mPattern[8 * (y % 8) + x % 8];
    }
    generateMixedPacket(packet, context);
}

void MixedCamera::generateRaysOfView(RayPacket4* packet, RenderContext& context, int view) const {
    mViews[view]->generatePacket(packet, context, 0);
}

} // namespace ZYN
