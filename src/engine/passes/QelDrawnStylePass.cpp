#include "engine/passes/QelDrawnStylePass.h"

#include <algorithm>
#include <cmath>

#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "gl/cache/QelGLCacher.h"
#include "math/shapes/QelRectangle.h"
#include "multipass/QelMultiPassRenderer.h"
#include "records/RenderRecord.h"
#include "records/engine/QelErrorCode.h"
#include "records/engine/QelPostProcessing.h"

namespace {

// Leaves a border in which programs look for outlines.
constexpr int kTileSide = QEL_MULTI_PASS_BUFFER_SIZE - 24;

// How large the whole picture may be to fit into one tile.
float FitIntoTile(const QelRect& picture) {
    return float(kTileSide) / float(std::max(WidthOf(picture), HeightOf(picture)));
}

int Scaled(int value, float scale) { return int(std::lround(float(value) * scale)); }

// A long narrow picture keeps a pixel of its narrow side, and an empty one stays empty.
QelRect Scaled(const QelRect& rect, float scale) {
    if (rect.right <= rect.left || rect.bottom <= rect.top) return rect;
    const int top = Scaled(rect.top, scale), left = Scaled(rect.left, scale);
    return {top, left, std::max(Scaled(rect.bottom, scale), top + 1),
            std::max(Scaled(rect.right, scale), left + 1)};
}

// The picture at another size. Its pixels lie the same way in all tiles of it, so the tile, which
// is `window`, may begin and end between them.
struct ScaledPicture {
    ScaledPicture(const QelDrawBuffer& whole, float scale) : buffer(whole) {
        const QelImageSize& size = whole.sceneSize;
        buffer.sceneSize = {std::max(Scaled(size.height, scale), 1),
                            std::max(Scaled(size.width, scale), 1)};
        buffer.allTileRect = Scaled(whole.allTileRect, scale);
        const double down = double(buffer.sceneSize.height) / size.height;
        const double across = double(buffer.sceneSize.width) / size.width;
        const QelRect& tile = whole.tileRect;
        window = {tile.top * down, tile.left * across, tile.bottom * down, tile.right * across};
        constexpr double kRounding = 1e-6;
        const int top = int(std::floor(window.top + kRounding));
        const int left = int(std::floor(window.left + kRounding));
        buffer.tileRect = {top, left, std::max(int(std::ceil(window.bottom - kRounding)), top + 1),
                           std::max(int(std::ceil(window.right - kRounding)), left + 1)};
    }

    QelDrawBuffer buffer;
    QelMultiPassFrame::Window window;
};

} // namespace

QelDrawnStylePass::QelDrawnStylePass() = default;
QelDrawnStylePass::~QelDrawnStylePass() = default;

const char* QelDrawnStylePass::GetGraphFile(uint64_t faceStyle) {
    if (faceStyle == k3DStyleCartoon) return "ctl_toon.xml";
    return faceStyle == k3DStyleSketched ? "ctl_render.xml" : nullptr;
}

void QelDrawnStylePass::ReleaseGLResources() {
    fRenderer.reset();
    fFile.clear();
}

void QelDrawnStylePass::Draw(const QelBoundRecord& bound, const QelGLFrame& frame,
                             const QelGLView& view, const DrawScene& drawScene) {
    const QelRenderState& state = *bound.state;
    const char* file = GetGraphFile(state.currentRenderSettings.face_style);
    if (fFile != file) {
        ReleaseGLResources();
        std::optional<QelMultiPassGraph> graph =
            QelMultiPassGraph::Load(state.shaderProviderFunction, file);
        if (!graph) throw qel_exception(QEL_ERROR_BAD_DATA);
        fRenderer =
            std::make_unique<QelMultiPassRenderer>(state.shaderProviderFunction, *std::move(graph));
        fFile = file;
    }

    const bool isQuick = state.renderQuality == kRenderQualityLow;
    const QelDrawBuffer& whole = bound.record->drawBuffer;
    const float scale = isQuick ? FitIntoTile(whole.allTileRect) : 1;
    const ScaledPicture picture(whole, scale);
    const QelDrawBuffer& buffer = picture.buffer;
    if (isQuick)
        QelLogPrint("New SceneSize %d %d\n", buffer.sceneSize.width, buffer.sceneSize.height);
    QelRenderSettings settings = state.currentRenderSettings;
    settings.lineWidth *= scale; // it will be enlarged with the picture
    QelGLCamera camera = *view.camera;
    if (isQuick) camera.SetViewParameters(buffer);

    QelMultiPassFrame graphFrame;
    graphFrame.camera = &camera;
    graphFrame.buffer = &buffer;
    graphFrame.window = picture.window;
    graphFrame.settings = &settings;
    graphFrame.postProcessing =
        whole.pixels ? frame.postProcessing : 0; // the screen isn't read back
    graphFrame.getPenTexture = [&] { return frame.caches.SketchPattern(frame.scene); };
    graphFrame.drawScene = [&](const QelGLCamera& nodeCamera, const QelRenderSettings& settings) {
        QelGLView nodeView = view;
        nodeView.camera = &nodeCamera;
        QelRenderState nodeState = state;
        nodeState.currentRenderSettings = settings;
        nodeState.backgroundRect = Scaled(state.backgroundRect, scale);
        drawScene(nodeView, nodeState);
    };

    const int side = isQuick ? kTileSide + 2 : kTileSide; // with the pixels at the window's rim
    const QelRect& tile = buffer.tileRect;
    for (int top = tile.top; top < tile.bottom; top += side)
        for (int left = tile.left; left < tile.right; left += side)
            fRenderer->Render(graphFrame, {top, left, std::min(top + side, tile.bottom),
                                           std::min(left + side, tile.right)});
}
