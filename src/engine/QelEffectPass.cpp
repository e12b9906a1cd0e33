#include "engine/QelEffectPass.h"

#include <algorithm>
#include <cmath>

#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "gl/cache/QelGLCacher.h"
#include "gl/context/QelGLNoObject.h"
#include "multipass/QelMasterRenderer.h"
#include "records/RenderRecord.h"
#include "records/engine/QelErrorCode.h"

namespace {

// Leaves a border in which programs look for outlines.
constexpr int kTileSide = 488;

// The whole picture so small that it fits into one tile.
QelDrawBuffer MakeSmall(const QelDrawBuffer& buffer) {
    const QelRect& tile = buffer.tileRect;
    const float scale =
        float(kTileSide) / float(std::max(tile.right - tile.left, tile.bottom - tile.top));
    const auto scaled = [scale](int value) { return int(std::lround(float(value) * scale)); };
    const auto scaledRect = [&](const QelRect& r) {
        return QelRect{scaled(r.top), scaled(r.left), scaled(r.bottom), scaled(r.right)};
    };
    QelDrawBuffer small = buffer;
    small.tileRect = scaledRect(tile);
    small.allTileRect = scaledRect(buffer.allTileRect);
    small.sceneSize = {scaled(buffer.sceneSize.height), scaled(buffer.sceneSize.width)};
    return small;
}

} // namespace

QelEffectPass::QelEffectPass() = default;
QelEffectPass::~QelEffectPass() = default;

const char* QelEffectPass::GetGraphFile(uint64_t faceStyle) {
    if (faceStyle == k3DStyleCartoon) return "ctl_toon.xml";
    return faceStyle == k3DStyleSketched ? "ctl_render.xml" : nullptr;
}

void QelEffectPass::Release() {
    fRenderer.reset();
    fFile.clear();
}

void QelEffectPass::Draw(const QelBoundRecord& bound, const QelGLFrame& frame,
                         const QelGLView& view, uint32_t postProcessing,
                         const DrawScene& drawScene) {
    const QelRenderState& state = *bound.state;
    const char* file = GetGraphFile(state.currentRenderSettings.face_style);
    if (fFile != file) {
        Release();
        std::optional<QelMultiPassGraph> graph =
            QelMultiPassGraph::Load(state.shaderProviderFunction, file);
        if (!graph) throw qel_exception(QEL_ERROR_BAD_DATA);
        fRenderer =
            std::make_unique<QelMasterRenderer>(state.shaderProviderFunction, *std::move(graph));
        fFile = file;
    }

    const bool isQuick = state.renderQuality == kRenderQualityLow;
    const QelDrawBuffer& whole = bound.record->drawBuffer;
    const QelDrawBuffer buffer = isQuick ? MakeSmall(whole) : whole;
    QelGLCamera camera = *view.camera;
    if (isQuick) camera.SetViewParameters(buffer);

    QelEffectFrame effect;
    effect.camera = &camera;
    effect.buffer = &buffer;
    effect.settings = &state.currentRenderSettings;
    effect.postProcessing = postProcessing;
    effect.getPenTexture = [&frame] { return frame.caches.SketchPattern(frame.scene); };
    effect.showEightViews = [](uint32_t) {
        QelLogPrint("Eight views are mixed when the frame is read back.\n");
    };
    effect.drawScene = [&](const QelGLCamera& nodeCamera, const QelRenderSettings& settings) {
        QelGLView nodeView = view;
        nodeView.camera = &nodeCamera;
        nodeView.insideEffectGraph = true;
        drawScene(nodeView, settings);
    };

    const QelRect& tile = buffer.tileRect;
    for (int top = tile.top; top < tile.bottom; top += kTileSide)
        for (int left = tile.left; left < tile.right; left += kTileSide)
            fRenderer->Render(effect, {top, left, std::min(top + kTileSide, tile.bottom),
                                       std::min(left + kTileSide, tile.right)});
}
