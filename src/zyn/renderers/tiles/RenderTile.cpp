#include "zyn/renderers/tiles/RenderTile.h"

#include <algorithm>

#include "zyn/cameras/Camera.h"
#include "zyn/film/FilmFilter.h"
#include "zyn/framebuffer/Framebuffer.h"
#include "zyn/renderers/RenderContext.h"
#include "zyn/renderers/tiles/TileConvergence.h"
#include "zyn/renderers/tiles/TilePixels.h"
#include "zyn/renderers/tiles/TracePacket.h"

namespace ZYN {
namespace {

constexpr int32_t kTileSize = Framebuffer::kTileSize;

// How finished tiles look when one wants to see them.
const float4 kFinishedTile(1, 0.5f, 0.5f, 0.5f);
const float4 kFinishedOutline(0.5f, 0.5f, 0, 0);

// One tile on its way from the camera to the framebuffer.
class TileRender {
public:
    TileRender(RenderContext& context, int32_t tile, FilmFilter& filter, const Camera& camera)
        : mContext(context), mFilter(filter), mCamera(camera) {
        const int32_t row = tile / context.mnRegionTilesX;
        const int32_t column = tile % context.mnRegionTilesX;
        const int32_t x = column * kTileSize, y = row * kTileSize;
        const IRect2D inRegion = {x, y, std::min(kTileSize, context.mRegion.mnWidth - x),
                                  std::min(kTileSize, context.mRegion.mnHeight - y)};
        mInFrame = inRegion.movedBy(context.mRegion.mnX, context.mRegion.mnY);
        mTarget = inRegion.movedBy(context.mnImageX, context.mnImageY);
        mClip = filter.getRegionA().movedBy(context.mnImageX - context.mRegion.mnX,
                                            context.mnImageY - context.mRegion.mnY);
        mnTile = numberInFrame(column, row);
    }

    void run() {
        if (mFilter.clipToRegionA(mInFrame).isEmpty()) {
            takesPass();
            return;
        }
        mBlend = {mFilter.mbBlending, mFilter.mfBlendWeight,
                  mCamera.viewCount() == 1 && mCamera.interleavedViewCount() == 1};
        int rendered = 0;
        for (int view = 0; view < mCamera.viewCount(); ++view)
            rendered += renderView(view);
        if (rendered == 2) writeMergedAlpha();
    }

private:
    // The tile's number in the framebuffer, or one that no tile has.
    int32_t numberInFrame(int32_t column, int32_t row) const {
        const Framebuffer& framebuffer = *mContext.mpFramebuffer;
        column += framebuffer.getFirstTileColumn();
        row += framebuffer.getFirstTileRow();
        if (column < 0 || column >= framebuffer.getTilesAcross()) return -1;
        if (row < 0 || row >= framebuffer.getTilesDown()) return -1;
        return row * framebuffer.getTilesAcross() + column;
    }

    bool takesPass() {
        return updateTileConvergence(mContext.mpFramebuffer, mnTile, mFilter.mnBlendIteration,
                                     mContext.mSettings.mfAdaptiveThreshold,
                                     mContext.mSettings.mnAdaptiveBudget);
    }

    // False when the tile needs no more passes.
    bool renderView(int view) {
        mFilter.beginTile(mInFrame.mnX, mInFrame.mnY);
        if (mFilter.mbBlending) mFilter.clearPlane(view);
        if (!takesPass()) {
            if (mContext.mSettings.mbShowAdaptiveTiling) showFinished();
            return false;
        }
        stampTileStart(mContext.mpFramebuffer, mnTile);
        traceView(view);
        stampTileEnd(mContext.mpFramebuffer, mnTile);
        mFilter.normalise();
        write({mFilter.getPixels(view), mFilter.getPixelStride()}, view);
        return true;
    }

    void traceView(int view) {
        RayPacket4 packet;
        packet.mnPass = mFilter.mnBlendIteration;
        while (!mContext.mbAbort.load(std::memory_order_relaxed) && traceBlock(view, &packet)) {
        }
    }

    // The next 2 x 2 pixels, for each of the views that share the image. False when none are left.
    bool traceBlock(int view, RayPacket4* packet) {
        int32_t x, y;
        mFilter.getPacketPixel(&x, &y);
        packet->mnBlockX = x;
        packet->mnBlockY = y;
        // Where in the spectrum the paths are, from -1 to 1.
        packet->mSampleValues = drawPixelSamples(mContext, packet->mnPass, x, y) * 2 - float4(1.0f);
        for (int h = 0; h < mCamera.interleavedViewCount(); ++h) {
            if (!mFilter.nextPacket(packet, x, y, h)) return false;
            if (!mFilter.packetInView(x, y, h)) continue;
            setView(view, h, packet);
            if (!mCamera.generateViewPacket(packet, mContext, x, y, view, h)) continue;
            traceAndShadePacket(mContext, packet, mFilter.getSampleWeight());
            mFilter.addPacket4(x, y, *packet, h, view);
        }
        return true;
    }

    // Backgrounds may have an image of their own for each view.
    void setView(int view, int horizontalView, RayPacket4* packet) const {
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

    void writeMergedAlpha() {
        constexpr int kMergedView = 2;
        const int32_t stride = mFilter.getPixelStride(), width = mTarget.mnWidth;
        float4 merged[kTileSize * kTileSize];
        mergeViewAlpha(width, mTarget.mnHeight, {mFilter.getPixels(0), stride},
                       {mFilter.getPixels(1), stride}, merged);
        write({merged, width * static_cast<int32_t>(sizeof(float4))}, kMergedView);
    }

    void showFinished() const {
        const auto [x, y, width, height] = mTarget;
        fillFramebufferRect(mContext.mpFramebuffer, mTarget, kFinishedTile);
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

float4 drawPixelSamples(RenderContext& context, uint32_t pass, uint32_t x, uint32_t y) {
    const ProgressiveIntegrator2D& integrator = *context.mpIntegrator[3];
    float4 samples;
    for (uint32_t lane = 0; lane < 4; ++lane)
        samples[lane] = integrator.sample1D(x, y, lane, pass + 3, context);
    return samples;
}

void renderTile(RenderContext& context, int32_t tile, FilmFilter& filter, const Camera& camera) {
    TileRender(context, tile, filter, camera).run();
}

} // namespace ZYN
