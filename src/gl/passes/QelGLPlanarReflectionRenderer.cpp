#include "gl/passes/QelGLPlanarReflectionRenderer.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>

#include "base/QelLog.h"
#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/cut/QelShownHalf.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/materials/QelMaterialBinders.h"
#include "gl/passes/view/QelDrawScene.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/shapes/QelPlane.h"
#include "math/shapes/QelRectangle.h"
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

// Which part of the picture the mirror image shows, and how large.
struct MirrorFrame {
    QelRect area;
    int width, height;
    float blur; // of what a wholly rough ground mirrors, in pixels of the target
};

// Rough ground shows the image blurred, by the card's smaller and smaller copies of it. So that
// tiles fit together, a pixel of the coarsest copy in use holds the same part of the picture in all
// of them, and those round the tile are there too.
MirrorFrame FrameMirror(const QelPassInput& pass) {
    constexpr float kBlur = 0.6f;  // of the picture's height
    constexpr int kFine = 3;       // copies below the one in use: 8 x 8 pixels make one of its own
    constexpr int kFineOfMany = 9; // where a map makes some of the ground smooth
    const QelGLCamera& camera = *pass.view.camera;
    const QelMaterial& ground = *QelDLGetGroundPlaneMaterial(pass.scene.displayList);
    const bool varies = ground.maps[QelRoughnessMap].map[0];
    const float given = varies ? 1 : QelRemapRoughnessStrength(ground.roughness);
    const float roughness = given > 0 ? std::min(given, 1.0f) : 0; // also where it isn't a number
    const float blur = kBlur * float(camera.GetBase3DLayerSize().height);
    const int coarsest = int(std::ceil(std::log2(1 + roughness * blur)));
    const int finest = std::max(coarsest - (varies ? kFineOfMany : kFine + 1), 0);

    const QelRect tile = camera.GetTileRect();
    const int cell = 1 << coarsest;
    const auto cellOf = [cell](int place) { return int(std::floor(double(place) / cell)); };
    const auto countCells = [cell](int length) { return (length + cell - 1) / cell + 3; };
    MirrorFrame frame;
    frame.area.left = (cellOf(tile.left) - 1) * cell;
    frame.area.top = (cellOf(tile.top) - 1) * cell;
    frame.area.right = frame.area.left + countCells(WidthOf(tile)) * cell;
    frame.area.bottom = frame.area.top + countCells(HeightOf(tile)) * cell;
    // The screen may show the picture at another size.
    const float zoom = float(pass.target.height) / float(std::max(HeightOf(tile), 1));
    const auto resize = [&](int length) {
        constexpr float kLargest = 8192; // what every card can draw into
        return int(std::clamp(std::round(zoom * float(length >> finest)), 1.0f, kLargest));
    };
    frame.width = resize(WidthOf(frame.area));
    frame.height = resize(HeightOf(frame.area));
    frame.blur = zoom * blur;
    return frame;
}

} // namespace

std::optional<QelMirrorImage> QelGLPlanarReflectionRenderer::Draw(const QelPassInput& pass,
                                                                  const QelRenderMode& mode) {
    if (!DoesGroundMirror(pass.scene)) return std::nullopt;
    std::optional<QelGLView> view = LookIntoGround(pass);
    if (!view) return std::nullopt;
    const MirrorFrame frame = FrameMirror(pass);
    QelGLCamera camera = *pass.view.camera;
    camera.SetTileRect(frame.area);
    view->camera = &camera;
    if (!fDepth || fDepth->width() != frame.width || fDepth->height() != frame.height)
        fDepth = std::make_unique<QelGLTexture2D>(GL_DEPTH_COMPONENT24, frame.width, frame.height);
    std::optional<QelGLExtraBuffer::Loan> buffer = fBuffer.Borrow(*fDepth);
    if (!buffer) return std::nullopt;
    QelLogPrint(">>>>> Rendering GPU Reflection...\n");

    {
        const QelGLExtraBufferTarget into(*buffer);
        const QelGLAttributeGuard attributes(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT |
                                             GL_SCISSOR_BIT);
        glDisable(GL_SCISSOR_TEST);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glDepthMask(GL_TRUE);
        glClearColor(0, 0, 0, 0);
        glClearDepth(1);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        QelGLTarget target = pass.target;
        target.width = frame.width;
        target.height = frame.height;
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
    values.worldToImage =
        camera.GetProjectionMatrix(QelViewPart::kTile) * camera.GetModelViewMatrix();
    values.image = image;
    values.depth = fDepth->objectID();
    const QelGroundPlane ground = QelGetGroundPlane(*pass.scene.state, *pass.scene.scene, false);
    values.groundPlane = PlaneAt(ground.point, ground.normal);
    values.width = uint32_t(frame.width);
    values.height = uint32_t(frame.height);
    values.blur = frame.blur;
    return QelMirrorImage{std::move(*buffer), values};
}
