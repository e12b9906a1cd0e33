/*
 * Renders one pass of a tile: places it in the region, the frame and the framebuffer, asks the
 * convergence record whether it still needs passes, traces packets into the filter, and writes the
 * filter's pixels out. The filter holds the pixels of the tile at work, so it must not be shared
 * by tiles rendered at the same time. Nothing is written before all views of the tile are traced,
 * so a stopped render leaves whole tiles of the pass before.
 */
#include "zyn/renderers/tiles/RenderTile.h"

#include <algorithm>

#include "zyn/cameras/Camera.h"
#include "zyn/film/filters/FilmFilter.h"
#include "zyn/framebuffer/Framebuffer.h"
#include "zyn/renderers/tiles/TileConvergence.h"
#include "zyn/renderers/tiles/TilePixels.h"
#include "zyn/renderers/tiles/TracePacket.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {
namespace {

constexpr int32_t kTileSize = Framebuffer::kTileSize;

// The colour that marks finished tiles on request.
const float4 kFinishedTile(1, 0.5f, 0.5f, 0.5f);
const float4 kFinishedOutline(0.5f, 0.5f, 0, 0);

// Takes one tile from the camera to the framebuffer.
class TileRender {
public:
    TileRender(RenderContext& context, int32_t tile, FilmFilter& filter, const Camera& camera)
        : mContext(context), mFilter(filter), mCamera(camera) {
        // With 5 tiles across the region, tile 7 is in row 1, column 2.
        const int32_t row = tile / context.mnRegionTilesX;
        const int32_t column = tile % context.mnRegionTilesX;
        const int32_t x = column * kTileSize, y = row * kTileSize;
        // Tiles at the right and lower border are cut to what is left of the region.
        const IRect2D inRegion = {x, y, std::min(kTileSize, context.mRegion.mnWidth - x),
                                  std::min(kTileSize, context.mRegion.mnHeight - y)};
        // The same rectangle in two systems: the filter and the camera's packets use positions in
        // the frame, while writing uses positions in the framebuffer, where the region starts at
        // mnImageX, mnImageY.
        mInFrame = inRegion.movedBy(context.mRegion.mnX, context.mRegion.mnY);
        mTarget = inRegion.movedBy(context.mnImageX, context.mnImageY);
        // The filter's region is given in the frame, so the region's origin is taken off before
        // the image's is added.
        mClip = filter.getRegionA().movedBy(context.mnImageX - context.mRegion.mnX,
                                            context.mnImageY - context.mRegion.mnY);
        mnTile = numberInFrame(column, row);
    }

    void run() {
        if (mFilter.clipToRegionA(mInFrame).isEmpty()) {
            // Nothing to trace here, but the tile's record still follows the passes. The result
            // doesn't matter.
            takesPass();
            return;
        }
        // Asked before tracing, as the decision rests on the changes that earlier passes recorded.
        if (!takesPass()) {
            if (mContext.mSettings.mbShowAdaptiveTiling) showFinished();
            return;
        }
        // The last value turns on gradient weighting of the measured change, which is left out for
        // cameras that mix pixels.
        mBlend = {mFilter.mbBlending, mFilter.mfBlendWeight, !mCamera.mixesPixels()};
        stampTileStart(mContext.mpFramebuffer, mnTile);
        const bool finished = mCamera.viewCount() == 1 ? renderView() : renderBothEyes();
        if (finished) stampTileEnd(mContext.mpFramebuffer, mnTile);
    }

private:
    // The tile's number in the framebuffer, or an invalid one.
    int32_t numberInFrame(int32_t column, int32_t row) const {
        const Framebuffer& framebuffer = *mContext.mpFramebuffer;
        column += framebuffer.getFirstTileColumn();
        row += framebuffer.getFirstTileRow();
        // Each axis is tested by itself, since a column past the end would otherwise give the
        // number of a tile in the next row. With -1 there is no record, so takesPass() is false
        // and the tile is skipped.
        if (column < 0 || column >= framebuffer.getTilesAcross()) return -1;
        if (row < 0 || row >= framebuffer.getTilesDown()) return -1;
        return row * framebuffer.getTilesAcross() + column;
    }

    bool takesPass() {
        return updateTileConvergence(mContext.mpFramebuffer, mnTile, mFilter.mnBlendIteration,
                                     mContext.mSettings.mfAdaptiveThreshold,
                                     mContext.mSettings.mnAdaptiveBudget);
    }

    // False if the render was stopped meanwhile; the framebuffer is unchanged then.
    bool renderView() {
        if (!traceView(0)) return false;
        write(tracedPixels(0), 0);
        return true;
    }

    // Both eyes use the same filter, so the first one's pixels are kept here.
    bool renderBothEyes() {
        if (!traceView(0)) return false;
        const int32_t width = mTarget.mnWidth, height = mTarget.mnHeight;
        float4 copy[kTileSize * kTileSize];
        // The stride is in bytes. Rows lie a full tile width apart, even when the tile is cut.
        const TilePixels first = {copy, kTileSize * sizeof(float4)};
        const TilePixels traced = tracedPixels(0);
        for (int32_t y = 0; y < height; ++y)
            std::copy_n(traced.row(y), width, copy + y * kTileSize);

        // The first eye isn't written yet, so stopping here can't leave the two eyes at different
        // passes.
        if (!traceView(1)) return false;
        write(first, 0);
        write(tracedPixels(1), 1);

        constexpr int kMergedView = 2;
        float4 merged[kTileSize * kTileSize];
        mergeViewAlpha(width, height, first, tracedPixels(1), merged);
        // mergeViewAlpha() writes its rows without gaps, so the stride here is the cut width,
        // unlike that of the first eye's copy.
        write({merged, width * static_cast<int32_t>(sizeof(float4))}, kMergedView);
        return true;
    }

    bool traceView(int view) {
        mFilter.beginTile(mInFrame.mnX, mInFrame.mnY);
        if (mFilter.mbBlending) mFilter.clearPlane(view);
        RayPacket4 packet;
        do {
            // Tested before each packet, so a stop takes effect within a tile. Relaxed order is
            // enough, as the flag is only tested here and no other data is read on the strength of
            // it.
            if (mContext.mbAbort.load(std::memory_order_relaxed)) return false;
        } while (traceBlock(view, &packet));
        // Only reached when all packets are in; a stopped view returns without it.
        mFilter.normalise();
        return true;
    }

    TilePixels tracedPixels(int view) const {
        return {mFilter.getPixels(view), mFilter.getPixelStride()};
    }

    // Identifies the samples and pixels of the next packet's paths. All random choices along a
    // path, from the lens on, depend on this.
    void beginPacket(RayPacket4* packet) {
        int32_t x, y;
        mFilter.getPacketPixel(&x, &y);
        packet->mnBlockX = x;
        packet->mnBlockY = y;
        packet->mnPass = mFilter.getPacketNumber();
        packet->mbOnePixel = mFilter.hasOnePixelPackets();
        // The position of the paths in the spectrum, from -1 to 1.
        packet->mSampleValues =
            mContext.mpIntegrator[3]->sample1DForPacket(*packet) * 2 - float4(1.0f);
    }

    // The next packet, for each of the views that share the image. False at the end.
    bool traceBlock(int view, RayPacket4* packet) {
        beginPacket(packet);
        // Kept apart from the packet, as all views of this block use the same position.
        const int32_t x = packet->mnBlockX, y = packet->mnBlockY;
        if (mCamera.interleavedViewCount() > 1 && mFilter.canSharePackets())
            return traceSharedBlock(view, packet);
        for (int h = 0; h < mCamera.interleavedViewCount(); ++h) {
            if (!mFilter.nextPacket(packet, x, y, h)) return false;
            // Tested after nextPacket(), which must be called for each view, also for those that
            // have nothing in this block.
            if (!mFilter.packetInView(x, y, h)) continue;
            setView(view, h, packet);
            mCamera.generateViewPacket(packet, mContext, view, h);
            traceAndShadePacket(mContext, packet);
            mFilter.addPacket4(x, y, *packet, h, view);
        }
        return true;
    }

    // The same with one packet for all of them.
    bool traceSharedBlock(int view, RayPacket4* packet) {
        const int32_t x = packet->mnBlockX, y = packet->mnBlockY;
        packet->mnViewCount = mCamera.interleavedViewCount();
        // Called once for the block, with the last view's number, where the loop in traceBlock()
        // ends too.
        if (!mFilter.nextPacket(packet, x, y, packet->mnViewCount - 1)) return false;
        // Rays 0 and 2 lie in the left column of the block, 1 and 3 in the right one, so each
        // column has a single view.
        for (int ray = 0; ray < 4; ++ray)
            packet->mnViews[ray] = mFilter.viewOf(x + ray % 2);
        mCamera.generateMixedPacket(packet, mContext);
        traceAndShadePacket(mContext, packet);
        // The first two rays stand for the two columns. The packet is added under the view of
        // each.
        for (const int column : {0, 1})
            mFilter.addPacket4(x, y, *packet, packet->mnViews[column], view);
        return true;
    }

    // Backgrounds may have a separate image for each view.
    void setView(int view, int horizontalView, RayPacket4* packet) const {
        // Views that share the image come first: with 2 eyes and 5 such views the count is 5 and
        // the number is the shared view's. Otherwise a camera set to one horizontal view gives
        // that number with a count of 1. With neither, the eye's number stays, and the count is 0
        // for a single eye.
        const int stereoViews = mCamera.viewCount(), sharing = mCamera.interleavedViewCount();
        packet->mnViewCount = stereoViews > 1 ? stereoViews : 0;
        if (sharing > 1) {
            packet->mnViewCount = sharing;
            view = horizontalView;
        } else if (mCamera.currentHorizontalView() >= 0) {
            packet->mnViewCount = 1;
            view = mCamera.currentHorizontalView();
        }
        std::fill_n(packet->mnViews, 4, view);
    }

    void write(const TilePixels& pixels, int view) {
        writeTilePixels(mContext.mpFramebuffer, mTarget, mnTile, pixels, mClip, mBlend,
                        mCamera.viewChannelSelector(view));
    }

    void showFinished() const {
        const auto [x, y, width, height] = mTarget;
        fillFramebufferRect(mContext.mpFramebuffer, mTarget, kFinishedTile);
        // Drawn after the fill, which would cover it. The sides share their corners, which does no
        // harm since colours are stored and not blended.
        for (const IRect2D& side : {IRect2D{x, y, 1, height}, IRect2D{x + width - 1, y, 1, height},
                                    IRect2D{x, y, width, 1}, IRect2D{x, y + height - 1, width, 1}})
            fillFramebufferRect(mContext.mpFramebuffer, side, kFinishedOutline);
    }

    RenderContext& mContext;
    FilmFilter& mFilter;
    const Camera& mCamera;
    IRect2D mInFrame;
    IRect2D mTarget; // in the framebuffer
    IRect2D mClip;   // what of the film's region lies in the framebuffer
    int32_t mnTile;
    TileBlend mBlend;
};

} // namespace

void renderTile(RenderContext& context, int32_t tile, FilmFilter& filter, const Camera& camera) {
    TileRender(context, tile, filter, camera).run();
}

} // namespace ZYN
