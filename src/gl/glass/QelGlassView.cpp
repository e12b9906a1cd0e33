#include "gl/glass/QelGlassView.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>

#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelPictureArea.h"
#include "gl/glass/QelGlassBody.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/shapes/QelPlane.h"
#include "math/views/QelScenePlacement.h"
#include "records/QelMesh.h"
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

QelSurfaceBackdrop BackdropOf(const QelPassInput& pass) {
    const QelRenderState& state = *pass.scene.state;
    const QelGLCamera& camera = *pass.view.camera;
    const QelSurroundings& surroundings = pass.caches.Surroundings();
    const QelImageBasedLight* light = surroundings.Light();
    QelSurfaceBackdrop backdrop;
    backdrop.eyeToImage = light ? camera.GetReflectionTextureMatrix(light->light.transform)
                                : camera.GetTextureMatrix();
    if (light && light->isOn) backdrop.tint = light->light.color;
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
    if (!fCopy) return;
    fChanged = fChanged + fOwn;
    fOwn = GetArea();
}

QelGlassView::Area QelGlassView::Area::operator+(const Area& other) const {
    return {std::min(left, other.left), std::max(right, other.right), std::min(low, other.low),
            std::max(high, other.high)};
}

void QelGlassView::Show(const QelGLCachedMaterial& material, QelCgSurfaceShader& program) {
    const float size = IsGlass(fPass.scene, material) && program.CanBendView() ? GetSize() : 0;
    const bool bends = size > 0 && !IsCutByTile() && CopyFrame();
    Blend(bends);
    if (!bends) return program.SetGlass({});
    if (!fBackdrop) fBackdrop = BackdropOf(fPass);
    program.SetBackdrop(*fBackdrop);
    fGlass.size = size;
    fGlass.eyeToFrame = fTransforms.projection;
    program.SetGlass(fGlass);
}

bool QelGlassView::IsGlass(const QelSceneInput& scene, const QelGLCachedMaterial& material) {
    const QelRenderState& state = *scene.state;
    const float ior = material.material->ior;
    return material.isSeeThrough && ior > 1 && std::isfinite(ior) &&
           state.currentRenderSettings.trueRefractions && !state.printPreview;
}

float QelGlassView::GetSize() {
    const auto [found, isNew] = fSizes.try_emplace(fMesh, 0.0f);
    if (isNew) found->second = QelGetGlassBodySize(*fMesh);
    const QelVector3 scale = ScaleOf(fTransforms.modelView);
    return found->second * std::max({scale.x, scale.y, scale.z});
}

// A tile knows nothing of what is beside it, so the halves of a bent view would not fit together.
bool QelGlassView::IsCutByTile() const {
    const QelRect tile = fPass.view.camera->GetTileRect(), all = fPass.view.camera->GetViewRect();
    const bool toLeft = tile.left > all.left, toRight = tile.right < all.right;
    const bool above = tile.top > all.top, below = tile.bottom < all.bottom;
    if (!toLeft && !toRight && !above && !below) return false;
    const Area area = GetArea();
    // The tile's picture is upside down.
    return (toLeft && area.left < -1) || (toRight && area.right > 1) || (above && area.low < -1) ||
           (below && area.high > 1);
}

// Everything where nobody can tell.
QelGlassView::Area QelGlassView::GetArea() const {
    constexpr Area kAll = {-2, 2, -2, 2};
    const QelBoundingBox9& box = fMesh->bbox;
    if (fMesh->numBones > 0 || !IsSet(box) || !(Length(Extent(box)) > 0)) return kAll;
    const QelSSEMatrix toTile = fTransforms.projection * fTransforms.modelView;
    Area area;
    for (int corner = 0; corner < 8; corner++) {
        const float4 place =
            toTile * float4(corner & 1 ? box.xMax : box.xMin, corner & 2 ? box.yMax : box.yMin,
                            corner & 4 ? box.zMax : box.zMin, 1);
        if (!(place.w > 0)) return kAll;
        const float x = place.x / place.w, y = place.y / place.w;
        area = area + Area{x, x, y, y};
    }
    return area;
}

// Before the first face of each mesh, so that it sees the glass behind it, but not itself.
bool QelGlassView::CopyFrame() {
    if (!fCopiedFor.insert(fNode).second) return fCopy != nullptr;
    GLint samples = 0, viewport[4];
    glGetIntegerv(GL_SAMPLES, &samples);
    glGetIntegerv(GL_VIEWPORT, viewport);
    const auto [x, y, width, height] = viewport;
    if (samples > 0 || !PrepareCopy(width, height)) return false; // glass is only see-through then
    QelGLErrorCheckpoint();
    const auto toPixel = [](float place, int size, int margin) {
        return int(std::clamp((place + 1) / 2, 0.0f, 1.0f) * float(size)) + margin;
    };
    const int left = std::max(toPixel(fChanged.left, width, -1), 0);
    const int right = std::min(toPixel(fChanged.right, width, 2), width);
    const int low = std::max(toPixel(fChanged.low, height, -1), 0);
    const int high = std::min(toPixel(fChanged.high, height, 2), height);
    fChanged = {};
    if (left >= right || low >= high) return true;
    for (const QelGLTexture2D* copy : {&fCopy->colors, &fCopy->depths}) {
        const GLuint before = copy->currentBinding();
        glBindTexture(GL_TEXTURE_2D, copy->objectID());
        glCopyTexSubImage2D(GL_TEXTURE_2D, 0, left, low, x + left, y + low, right - left,
                            high - low);
        glBindTexture(GL_TEXTURE_2D, before);
    }
    if (glGetError() != GL_NO_ERROR) fCopy = nullptr; // the host's frame has no depth, say
    return fCopy != nullptr;
}

bool QelGlassView::PrepareCopy(int width, int height) {
    if (fCopy) return true;
    if (width < 1 || height < 1) return false;
    try {
        fCopy = &fPass.caches.MadeTextures().GetFrameCopy(width, height);
    } catch (const InternalException&) {
        return false;
    }
    fChanged = {-1, 1, -1, 1};
    fOwn = GetArea();
    const QelSceneInput& scene = fPass.scene;
    if (scene.groundPlane) {
        const QelGroundPlane ground = QelGetGroundPlane(*scene.state, *scene.scene, false);
        fGlass.ground = QelTransformPlane(PlaneAt(ground.point, ground.normal),
                                          fPass.view.camera->GetCameraTransform());
    }
    fGlass.reach = 100 * Length(Extent(scene.scene->globalBoundingBox));
    fGlass.colors = fCopy->colors.objectID();
    fGlass.depths = fCopy->depths.objectID();
    fGlass.keepsTransmittance = fPass.target.keepsTransmittance;
    return true;
}

// What replaces the frame has a depth: other glass finds it there.
void QelGlassView::Blend(bool replaces) {
    if (replaces == fReplaces) return;
    fReplaces = replaces;
    if (replaces) {
        glBlendFunc(GL_ONE, GL_ZERO);
        glGetBooleanv(GL_DEPTH_WRITEMASK, &fWroteDepth);
        glDepthMask(GL_TRUE);
    } else {
        fPass.target.ApplyBlending();
        glDepthMask(fWroteDepth);
    }
}
