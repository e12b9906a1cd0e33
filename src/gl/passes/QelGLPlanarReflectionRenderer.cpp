#include "gl/passes/QelGLPlanarReflectionRenderer.h"

#include <GL/glew.h>

#include <cmath>

#include "base/QelLog.h"
#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/cut/QelShownHalf.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/materials/QelMaterialBinders.h"
#include "gl/passes/view/QelDrawScene.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/shapes/QelPlane.h"
#include "math/views/QelScenePlacement.h"
#include "math/views/QelViewMatrices.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/settings/QelCrossSection.h"

namespace {

bool DoesGroundMirror(const QelSceneInput& scene) {
    const QelMaterial* ground = QelDLGetGroundPlaneMaterial(scene.displayList);
    return scene.groundPlane && ground && ground->reflection > 0 && !scene.state->printPreview;
}

// The view into the mirror. Nothing for an eye that lies in the ground.
std::optional<QelGLView> LookIntoGround(const QelPassInput& pass) {
    constexpr float kInPlane = 1e-8f;
    const QelGLCamera& camera = *pass.view.camera;
    const QelGroundPlane ground = QelGetGroundPlane(*pass.scene.state, *pass.scene.scene, false);
    float4 plane = PlaneAt(ground.point, ground.normal);
    const float height = DistanceFrom(plane, camera.GetEyePosition());
    if (std::fabs(height) < kInPlane) return std::nullopt;
    if (height > 0) plane = -plane; // what is mirrored lies on the other side

    const QelSSEMatrix reflection = Reflection(plane);
    // What lies in the ground itself isn't mirrored, or it would be in some pixels and not in
    // others.
    constexpr float kInGround = 1e-4f;
    plane.w -= kInGround * Length(Extent(pass.scene.scene->globalBoundingBox));
    const QelSSEMatrix& eyeToWorld = camera.GetCameraTransform();
    QelGLView view = pass.view;
    view.mirror = {QelTransformPlane(plane, eyeToWorld), reflection};
    view.cut = QelGetShownHalf(*pass.scene.state);
    if (view.cut) view.cut = QelTransformPlane(*view.cut, reflection * eyeToWorld);
    return view;
}

} // namespace

std::optional<QelMirrorImage> QelGLPlanarReflectionRenderer::Draw(const QelPassInput& pass,
                                                                  const QelRenderMode& mode) {
    if (!DoesGroundMirror(pass.scene)) return std::nullopt;
    const std::optional<QelGLView> view = LookIntoGround(pass);
    if (!view) return std::nullopt;
    const auto [width, height] = std::pair{pass.target.width, pass.target.height};
    if (!fDepth || fDepth->width() != width || fDepth->height() != height)
        fDepth = std::make_unique<QelGLTexture2D>(GL_DEPTH_COMPONENT24, width, height);
    std::optional<QelGLExtraBuffer::Loan> buffer = fBuffer.Borrow(*fDepth);
    if (!buffer) return std::nullopt;
    QelLogPrint(">>>>> Rendering GPU Reflection...\n");

    {
        const QelGLExtraBufferTarget into(*buffer);
        const QelGLAttributeGuard attributes(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glDepthMask(GL_TRUE);
        glClearColor(0, 0, 0, 0);
        glClearDepth(1);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        QelGLTarget target = pass.target;
        target.keepsTransmittance = false;
        const QelPassInput mirrored = {pass.scene, *view, target, pass.caches};
        QelRenderMode faces = mode;
        faces.pushedBack = false;
        const QelFaceFilter filter(pass.scene, target);
        const auto share = QelGLSortedTransparencyHandler::ShareBefore(mirrored, faces);
        QelDrawScene(mirrored, faces, filter, *QelMakeMaterialBinder(mirrored, faces, share));
        fTransparency.Draw(mirrored, faces, filter);
    }
    const uint32_t image = buffer->color().objectID();
    glBindTexture(GL_TEXTURE_2D, image);
    glGenerateMipmapEXT(GL_TEXTURE_2D); // rough ground shows it blurred
    glBindTexture(GL_TEXTURE_2D, 0);
    QelGLErrorCheckpoint();

    QelSurfaceMirror values;
    values.worldToImage = pass.view.camera->GetProjectionMatrix(QelViewPart::kTile) *
                          pass.view.camera->GetModelViewMatrix();
    values.image = image;
    values.depth = fDepth->objectID();
    values.groundPlane = view->mirror->plane;
    values.width = uint32_t(width);
    values.height = uint32_t(height);
    return QelMirrorImage{std::move(*buffer), values};
}

void QelGLPlanarReflectionRenderer::ReleaseGLResources() {
    fBuffer.Release();
    fDepth.reset();
    fTransparency.Release();
}
