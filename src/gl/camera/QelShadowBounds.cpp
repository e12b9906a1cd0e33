#include "gl/camera/QelShadowBounds.h"

#include "math/matrix/QelMatrix.h"
#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "records/QelScene.h"
#include "scene/displaylist/QelDLBounds.h"

std::optional<QelShadowBounds> QelComputeShadowBounds(const QelGLCamera& camera,
                                                      const QelCameraSetup& setup,
                                                      const QelDisplayList* displayList,
                                                      const QelMesh* groundPlane) {
    // Shadows on the ground count as far as it reaches, so it has to lie in the view volume.
    QelCameraSetup withGround = setup;
    withGround.groundInView = true;
    withGround.sceneBox = setup.scene->globalBoundingBox;
    QelGLCamera wide = camera;
    wide.SetFromRenderState(withGround);
    const std::optional<QelFrustum> frustum = wide.BuildFrustum();
    if (!frustum) return std::nullopt;

    const QelMatrix transform = camera.GetObjectTransform();
    QelShadowBounds bounds;
    bounds.casters = QelDLComputeBoundingBox(displayList, transform, QEL_DL_CASTS_SHADOWS);
    QelSSEBoundingBox receivers = QelDLComputeBoundingBox(
        displayList, transform, QEL_DL_RECEIVES_SHADOWS | QEL_DL_CATCHES_SHADOWS);
    if (groundPlane) {
        const QelBoundingBox9& ground = groundPlane->bbox;
        receivers.ExtendByPoint(float4(ground.xMin, ground.yMin, ground.zMin, 1));
        receivers.ExtendByPoint(float4(ground.xMax, ground.yMax, ground.zMax, 1));
    }
    bounds.receivers = frustum->ClipBox(receivers);
    return bounds;
}
