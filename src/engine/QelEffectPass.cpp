#include "engine/QelEffectPass.h"

#include <algorithm>
#include <cmath>

#include "base/QelMemory.h"
#include "gl/cache/QelGLCacher.h"
#include "gl/errors/QelGLNoObject.h"
#include "multipass/QelMasterRenderer.h"
#include "records/RenderRecord.h"
#include "records/engine/QelErrorCode.h"

namespace {

// Leaves a border in which programs look for outlines.
constexpr int kTileSide = 488;

// How large the whole picture may be to fit into one tile.
float FitIntoTile(const QelRect& picture) {
    return float(kTileSide) /
           float(std::max(picture.right - picture.left, picture.bottom - picture.top));
}

QelDrawBuffer Scaled(const QelDrawBuffer& buffer, float scale) {
    const QelRect& tile = buffer.tileRect;
    const auto scaled = [scale](int value) { return int(std::lround(float(value) * scale)); };
    // A long narrow picture keeps a pixel of its narrow side.
    const auto scaledRect = [&](const QelRect& r) {
        const int top = scaled(r.top), left = scaled(r.left);
        return QelRect{top, left, std::max(scaled(r.bottom), top + 1),
                       std::max(scaled(r.right), left + 1)};
    };
    QelDrawBuffer small = buffer;
    small.tileRect = scaledRect(tile);
    small.allTileRect = scaledRect(buffer.allTileRect);
    small.sceneSize = {std::max(scaled(buffer.sceneSize.height), 1),
                       std::max(scaled(buffer.sceneSize.width), 1)};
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
    const float scale = isQuick ? FitIntoTile(whole.tileRect) : 1;
    const QelDrawBuffer buffer = isQuick ? Scaled(whole, scale) : whole;
    QelRenderSettings settings = state.currentRenderSettings;
    settings.lineWidth *= scale; // it will be enlarged with the picture
    QelGLCamera camera = *view.camera;
    if (isQuick) camera.SetViewParameters(buffer);

    QelEffectFrame effect;
    effect.camera = &camera;
    effect.buffer = &buffer;
    effect.settings = &settings;
    effect.postProcessing = whole.pixels ? postProcessing : 0; // nobody reads a screen back
    effect.getPenTexture = [&] {
        // Scenes without a ground are hatched, too.
        const uint32_t ofGround = frame.caches.SketchPattern(frame.scene);
        return ofGround != kQelGLNoObject
                   ? ofGround
                   : frame.caches.MadeTextures().SketchPen(state.shaderProviderFunction);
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
