#include "gl/materials/QelGlassView.h"

#include <GL/glew.h>

#include <algorithm>

#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelPictureArea.h"
#include "gl/materials/QelGlassBody.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/shapes/QelPlane.h"
#include "math/views/QelScenePlacement.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "scene/settings/QelCrossSection.h"

namespace {

// From clip space into the picture that is drawn in the background.
QelSSEMatrix FrameToPicture(const QelRenderState& state, const QelGLCamera& camera) {
    const QelPixelArea tile = QelTileArea(camera), picture = QelPictureArea(state, camera);
    const float width = picture.right - picture.left, height = picture.bottom - picture.top;
    const float across = (tile.right - tile.left) / 2, down = (tile.bottom - tile.top) / 2;
    return QelSSEMatrix::Translation((tile.left + across - picture.left) / width,
                                     1 - (tile.top + down - picture.top) / height, 0) *
           QelSSEMatrix::Scaling(across / width, -down / height, 1);
}

QelSurfaceBackdrop BackdropOf(const QelGLPass& pass) {
    const QelRenderState& state = *pass.scene.state;
    const QelGLCamera& camera = *pass.view.camera;
    const QelSurroundings& surroundings = pass.caches.Surroundings();
    const QelImageBasedLight* light = surroundings.Light();
    QelSurfaceBackdrop backdrop;
    backdrop.eyeToImage = light ? camera.GetReflectionTextureMatrix(light->light.transform)
                                : camera.GetTextureMatrix();
    if (light) backdrop.tint = light->light.color;
    if (const auto image = surroundings.Behind(pass.scene, pass.view, pass.scene.inBetween)) {
        backdrop.image = image->texture;
        backdrop.kind =
            state.backgroundMode ? QelBackdropKind::kSurroundings : QelBackdropKind::kPicture;
        backdrop.frameToPicture = FrameToPicture(state, camera);
    } else if (light && light->image) {
        backdrop.image = light->image->GLID();
    }
    return backdrop;
}

} // namespace

void QelGlassView::Begin(const QelDrawItem& item, const QelSurfaceTransforms& transforms) {
    fNode = item.node;
    fMesh = item.mesh;
    fTransforms = transforms;
}

void QelGlassView::Show(const QelGLCachedMaterial& material, QelCgSurfaceShader& program) {
    if (!fBackdrop) fBackdrop = BackdropOf(fPass);
    program.SetBackdrop(*fBackdrop);
    const float size = IsGlass(material) && program.CanBendView() ? GetSize() : 0;
    const bool bends = size > 0 && CopyFrame();
    Blend(bends);
    if (!bends) return program.SetGlass({});
    fGlass.size = size;
    fGlass.eyeToFrame = fTransforms.projection;
    program.SetGlass(fGlass);
}

bool QelGlassView::IsGlass(const QelGLCachedMaterial& material) const {
    const QelRenderState& state = *fPass.scene.state;
    return material.isSeeThrough && material.material->ior > 1 &&
           state.currentRenderSettings.trueRefractions && !state.printPreview;
}

float QelGlassView::GetSize() {
    const auto [found, isNew] = fSizes.try_emplace(fMesh, 0.0f);
    if (isNew) found->second = QelGetGlassBodySize(*fMesh);
    const QelVector3 scale = ScaleOf(fTransforms.modelView);
    return found->second * std::max({scale.x, scale.y, scale.z});
}

// Before the first face of each mesh, so that it sees the glass behind it, but not itself.
bool QelGlassView::CopyFrame() {
    if (!fCopiedFor.insert(fNode).second) return fColors != nullptr;
    GLint samples = 0, viewport[4];
    glGetIntegerv(GL_SAMPLES, &samples);
    glGetIntegerv(GL_VIEWPORT, viewport);
    const auto [x, y, width, height] = viewport;
    if (samples > 0 || !PrepareCopy(width, height)) return false; // glass is only see-through then
    QelGLErrorCheckpoint();
    for (const auto* copy : {fColors.get(), fDepths.get()}) {
        const GLuint before = copy->currentBinding();
        glBindTexture(GL_TEXTURE_2D, copy->objectID());
        glCopyTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, x, y, width, height);
        glBindTexture(GL_TEXTURE_2D, before);
    }
    if (glGetError() != GL_NO_ERROR) fColors.reset(); // the host's frame has no depth, say
    return fColors != nullptr;
}

bool QelGlassView::PrepareCopy(int width, int height) {
    if (fColors) return true;
    if (width < 1 || height < 1) return false;
    try {
        fDepths = std::make_unique<QelGLTexture2D>(GL_DEPTH_COMPONENT24, width, height);
        fColors = std::make_unique<QelGLTexture2D>(GL_RGBA8, width, height);
    } catch (const InternalException&) {
        return false;
    }
    const QelSceneInput& scene = fPass.scene;
    if (scene.groundPlane) {
        const QelGroundPlane ground = QelGetGroundPlane(*scene.state, *scene.scene, false);
        fGlass.ground = QelTransformPlane(PlaneAt(ground.point, ground.normal),
                                          fPass.view.camera->GetCameraTransform());
    }
    fGlass.reach = 100 * Length(Extent(scene.scene->globalBoundingBox));
    fGlass.colors = fColors->objectID();
    fGlass.depths = fDepths->objectID();
    fGlass.keepsTransmittance = fPass.target.keepsTransmittance;
    return true;
}

void QelGlassView::Blend(bool replaces) {
    if (replaces == fReplaces) return;
    fReplaces = replaces;
    if (replaces)
        glBlendFunc(GL_ONE, GL_ZERO);
    else
        fPass.target.ApplyBlending();
}
