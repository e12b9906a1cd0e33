#pragma once

#include "zyn/core/memory/Memory.h"
#include "zyn/film/filters/ViewColumns.h"
#include "zyn/math/IRect2D.h"
#include "zyn/ray/RayPacket4.h"

namespace ZYN {

// One worker's part of the film: it places the samples of a tile, and gathers their colours into
// the tile's pixels. The worker owns it during a render. For each tile and eye:
//
//     if (filter.clipToRegionA(tile).isEmpty()) return;
//     filter.beginTile(x0, y0);
//     filter.clearPlane(eye);                      // when passes are blended
//     filter.getPacketPixel(&x, &y);
//     while (filter.nextPacket(&packet, x, y, view)) { // for each of the interleaved views
//         if (filter.packetInView(x, y, view)) { trace it; filter.addPacket4(...); }
//         filter.getPacketPixel(&x, &y);
//     }
//     filter.normalise();
//     write filter.getPixels(eye)
//
// Each filter has cache lines of its own, since its worker writes to it all the time.
class alignas(64) FilmFilter : public LibraryAllocated {
public:
    static constexpr int32_t kTileSize = 16;

    virtual ~FilmFilter() = default;

    // The frame, and the layout of its interleaved views. Sets both regions to the whole frame.
    void setSize(int32_t width, int32_t height, int32_t views, bool sideBySide) {
        mViews = {width, views, sideBySide && views > 1};
        mRegionA = mRegionB = {0, 0, width, height};
    }

    virtual void clearPlane(int /*eye*/) {}
    virtual void beginTile(int32_t x0, int32_t y0) = 0;

    // Whether the view's pixels need the packet.
    virtual bool packetInView(int32_t x, int32_t y, int view) const = 0;

    // Writes the film positions of the tile's next packet, and stays there until the last view has
    // had it. False, with nothing written, at the end of the tile.
    virtual bool nextPacket(RayPacket4* packet, int32_t x, int32_t y, int view) = 0;

    // Adds the packet's four results at the film positions written by nextPacket.
    virtual void addPacket4(int32_t x, int32_t y, const RayPacket4& packet, int view, int eye) = 0;

    // Whether a sample serves no pixel but its own. Then the views that alternate behind each lens
    // share packets, of which each view is given its columns:
    //
    //     filter.nextPacket(&packet, x, y, lastView);
    //     trace each ray for the view filter.viewOf(column);
    //     for each of these views: filter.addPacket4(x, y, packet, view, eye);
    virtual bool canSharePackets() const { return false; }
    int32_t viewOf(int32_t column) const { return column - mViews.lensStart(column); }

    // Turns sums into pixels; called after the tile's last packet.
    virtual void normalise() {}

    // The tile's first pixel (RGBA), and the bytes from one row to the next.
    virtual const float4* getPixels(int eye) = 0;
    virtual int32_t getPixelStride() const = 0;

    // The corners of the area that the tile's samples cover, 0 to 1 across the image. Returns the
    // row below.
    virtual int32_t getTileBounds(int32_t x0, int32_t y0, float4* filmX, float4* filmY) const = 0;

    // One sample's share of a pixel.
    virtual float getSampleWeight() const { return 1; }

    // The next packet's position in the frame, and the number of earlier packets in its pixels,
    // including those of blended passes.
    virtual void getPacketPixel(int32_t* x, int32_t* y) const = 0;
    virtual uint32_t getPacketNumber() const = 0;

    // Whether all four samples of a packet are in the same pixel.
    virtual bool hasOnePixelPackets() const { return false; }

    // Region A is the part of the frame that is rendered. Region B is the part that the image
    // window covers: film positions run from 0 to 1 across it.
    void setRegionA(const IRect2D& region) { mRegionA = region; }
    void setRegionA(int32_t left, int32_t top, int32_t right, int32_t bottom) {
        mRegionA = IRect2D::fromEdges(left, top, right, bottom);
    }
    const IRect2D& getRegionA() const { return mRegionA; }
    void setRegionB(const IRect2D& region) { mRegionB = region; }
    void setRegionB(int32_t left, int32_t top, int32_t right, int32_t bottom) {
        mRegionB = IRect2D::fromEdges(left, top, right, bottom);
    }
    IRect2D clipToRegionA(const IRect2D& rect) const { return mRegionA.intersect(rect); }

    // Set by the film. The pass is blended in with the weight 1 / (pass + 1).
    uint32_t mnBlendIteration = 0;
    float mfBlendWeight = 1;
    bool mbBlending = false;
    int32_t mnZoomFactor = 1;

protected:
    // The position of a sample in a view's image, given its pixel and its place in it, 0 to 1.
    // Interleaved columns behind one lens show the same place, and their samples cover the whole
    // lens.
    float filmX(int32_t column, float place, int view) const {
        if (mViews.mbSideBySide) {
            const int32_t left = mViews.bandStart(view), right = mViews.bandStart(view + 1);
            return left == right ? 0 : (column - left + place) / (right - left);
        }
        const float fromLeft = mViews.lensStart(column) - mRegionB.mnX + place * mViews.mnViews;
        return fromLeft / std::max(mRegionB.mnWidth, 1);
    }
    float filmY(int32_t row, float place) const {
        const int32_t top = mViews.mbSideBySide ? 0 : mRegionB.mnY;
        return (row - top + place) / std::max(mRegionB.mnHeight, 1);
    }

    ViewColumns mViews;
    IRect2D mRegionA;
    IRect2D mRegionB;
};

} // namespace ZYN
