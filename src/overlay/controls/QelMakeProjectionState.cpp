/*
 * Fills the projection record from the camera, the render state and the viewport, with each matrix
 * beside its inverse. The overlay state is copied, but whatever it points to still belongs to the
 * caller.
 */
#include "overlay/controls/QelMakeProjectionState.h"

#include <algorithm>

#include "base/QelAssert.h"
#include "gl/camera/QelGLCamera.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelRectangle.h"
#include "records/QelRenderState.h"

QelOverlayProjectionState QelMakeProjectionState(const QelGLCamera& camera,
                                                 const QelRenderState& state,
                                                 const QelOverlayState& overlay,
                                                 const QelRect& rect) {
    const QelSSEMatrix identity = QelSSEMatrix::Identity();
    const QelSSEMatrix projection = camera.GetProjectionMatrix(QelViewPart::kTile);
    // A projection without an inverse trips the assertion, and the identity then stands in for it
    // below.
    const std::optional<QelSSEMatrix> inverseProjection = Inverse(projection);
    QEL_ASSERT(inverseProjection, "Cannot invert camera modelview projection matrix!");

    QelOverlayProjectionState view = {};
    view.sceneMatrix = view.inverseSceneMatrix = identity;
    view.modelview = camera.GetModelViewMatrix();
    view.inverseModelview = camera.GetCameraTransform();
    view.modelviewProjection = projection * camera.GetModelViewMatrix();
    // One by one: far from the origin the product has no good inverse in single precision.
    view.inverseModelviewProjection =
        camera.GetCameraTransform() * inverseProjection.value_or(identity);

    QEL_ASSERT(rect.right > rect.left && rect.bottom > rect.top, "Bad Viewport Values!");
    // The host gets a corner and a size, not two corners: left 10, top 20, right 110, bottom 220
    // become 10, 20, 100, 200.
    const int32_t viewport[4] = {rect.left, rect.top, WidthOf(rect), HeightOf(rect)};
    std::copy_n(viewport, 4, view.viewport);

    view.reservedIndex = -1;
    // This is only a pointer, so the state must outlive the record unless the buffer is copied, as
    // QelCanvasControls::Begin does.
    view.itemBuffer = &state.itemBuffer;
    view.hoveredControlKey = state.hoveredControlKey;
    view.overlayState = overlay;
    return view;
}
