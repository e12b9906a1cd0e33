#include "multipass/QelMultiPassUniforms.h"

#include "base/QelAssert.h"
#include "math/shapes/QelRectangle.h"
#include "multipass/QelMultiPassRenderer.h"

namespace {

QelSSEMatrix InverseOf(const QelSSEMatrix& m, const char* complaint) {
    const std::optional<QelSSEMatrix> inverse = Inverse(m);
    QEL_ASSERT(inverse.has_value(), complaint);
    return inverse.value_or(QelSSEMatrix::Identity());
}

// Without a buffer, a common screen size stands in for that of the host's window, which isn't
// known.
float4 Dimensions(const QelDrawBuffer& buffer, uint32_t postProcessing) {
    if (!buffer.pixels) return float4(1920, 1200, 0, 0);
    const QelRect& tile = buffer.tileRect;
    return float4(float(WidthOf(tile)), float(HeightOf(tile)),
                  postProcessing & kQelPostProcessInvertAlpha ? 1 : 0, 0);
}

} // namespace

void QelSetMultiPassUniforms(QelCgShader* program, const QelMultiPassFrame& frame,
                             const QelMultiPassTile& tile) {
    const auto set = [program](const char* name, const auto& makeValue) {
        for (const QelCgStage stage : {QelCgStage::kVertex, QelCgStage::kFragment})
            if (const QelShaderParameter parameter = program->Find(stage, name))
                program->Set(parameter, makeValue());
    };
    const QelGLCamera& camera = *frame.camera;
    const QelRenderSettings& settings = *frame.settings;
    const QelRect& area = frame.buffer->allTileRect;
    set("qel_Dims", [&] { return Dimensions(*frame.buffer, frame.postProcessing); });
    set("qel_CameraMVPMatrix", [&] { return camera.GetMVPMatrix(); });
    // Programs hand in y from the top down.
    set("qel_CameraMVPMatrixInverted", [&] {
        return InverseOf(camera.GetMVPMatrix(), "The camera's matrix can't be inverted") *
               QelSSEMatrix::Scaling(1, -1, 1);
    });
    set("qel_CameraModelViewMatrix", [&] { return camera.GetModelViewMatrix(); });
    set("qel_CameraModelViewMatrixInverted", [&] { return camera.GetCameraTransform(); });
    set("qel_CameraProjectionMatrix", [&] { return camera.GetProjectionMatrix(); });
    set("qel_CameraProjectionMatrixInverted", [&] {
        return InverseOf(camera.GetProjectionMatrix(), "The projection matrix can't be inverted");
    });
    set("qel_TileUVToDocumentUV", [&] { return tile.ToDocument(area); });
    set("qel_PostProcessAlphaFlags", [&] {
        return float4(frame.postProcessing & kQelPostProcessInvertAlpha ? 1 : 0,
                      frame.postProcessing & kQelPostProcessDivideByAlpha ? 1 : 0, 0, 0);
    });
    set("qel_LineColorOpacity", [&] {
        const QelVector3& color = settings.edgeColor;
        return float4(color.x, color.y, color.z, settings.render_edges ? 1 : 0);
    });
    set("qel_LineWidth", [&] { return settings.lineWidth; });
}
