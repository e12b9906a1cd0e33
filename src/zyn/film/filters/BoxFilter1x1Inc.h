#pragma once

#include "zyn/film/filters/FilmFilter.h"

namespace ZYN {

// One sample per pixel and pass. Its position changes with each pass, so that blended passes have
// smooth edges. Supports lenticular images and both eyes of an anaglyph.
class BoxFilter1x1Inc final : public FilmFilter {
public:
    void clearPlane(int eye) override;
    void beginTile(int32_t x0, int32_t y0) override;
    bool packetInView(int32_t x, int32_t y, int view) const override;
    bool nextPacket(RayPacket4* packet, int32_t x, int32_t y, int view) override;
    bool canSharePackets() const override { return !mViews.mbSideBySide; }
    void addPacket4(int32_t x, int32_t y, const RayPacket4& packet, int view, int eye) override;
    const float4* getPixels(int eye) override { return getPlane(eye); }
    int32_t getPixelStride() const override { return kTileSize * sizeof(float4); }
    int32_t getTileBounds(int32_t x0, int32_t y0, float4* filmX, float4* filmY) const override;
    void getPacketPixel(int32_t* x, int32_t* y) const override;
    uint32_t getPacketNumber() const override { return mnBlendIteration; }

private:
    using Plane = float4[kTileSize * kTileSize];

    float4* getPlane(int eye);
    void spread(float4* plane, const IRect2D& window, int32_t x, int32_t y, const float4& value);

    // The tile, and the next packet's position in it.
    int32_t mnTileX = 0;
    int32_t mnTileY = 0;
    int32_t mnTileWidth = 0;
    int32_t mnTileHeight = 0;
    int32_t mnPacketX = 0;
    int32_t mnPacketY = 0;

    Plane mPlanes[2];         // one for each eye
    bool mbTileBegan = false; // and which eye it is for is not known yet
};

} // namespace ZYN
