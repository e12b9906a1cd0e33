/*
 * Draws refracting glass from a copy of the frame's colours and depths, refreshed only when a body
 * may show something drawn since. For each mesh Begin() comes first and notes the previous one as
 * missing from the copy; Show() then decides per material whether to bend the view, brings the
 * copy up to date and sets up blending and program. Whatever prevents a copy leads back to
 * ordinary blending. The copy, the list of missing places and the blending state last from mesh to
 * mesh, and the destructor restores the blending.
 */
#include "gl/glass/QelGlassView.h"

#include <GL/glew.h>

#include <algorithm>
#include <functional>

#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelPictureArea.h"
#include "gl/glass/QelGlassBody.h"
#include "gl/materials/QelFaceCulling.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/shapes/QelPlane.h"
#include "math/views/QelScenePlacement.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "scene/material/QelMaterials.h"
#include "scene/settings/QelCrossSection.h"

namespace {

// From clip space into the picture that is drawn in the background.
QelSSEMatrix FrameToPicture(const QelRenderState& state, const QelGLCamera& camera) {
    // Clip space runs from -1 to 1, the picture from 0 to 1 with its vertical axis reversed. For a
    // tile from 0 to 100 in a picture 400 wide and high, x becomes 0.125 + 0.125 * x, so 0 to
    // 0.25, and y becomes 0.875 - 0.125 * y, so 1 down to 0.75.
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
    // A picture behind the scene takes precedence; the image of the light only stands in when
    // there is none.
    if (const auto image = surroundings.Behind(pass.scene, pass.view, pass.scene.inBetween)) {
        backdrop.image = image->texture;
        backdrop.kind = surroundings.AreAllAround(state) ? QelBackdropKind::kSurroundings
                                                         : QelBackdropKind::kPicture;
        backdrop.frameToPicture = FrameToPicture(state, camera);
    } else if (light && light->image) {
        backdrop.image = light->image->GLID();
    }
    return backdrop;
}

} // namespace

void QelGlassView::Begin(const QelDrawItem& item, const QelSurfaceTransforms& transforms) {
    // The place must be saved before it is overwritten. Without a copy there is nothing to track,
    // since MakeCopy() starts with an entry for all that was drawn until then.
    if (fCopy) fNew.push_back(fPlace);
    fNode = item.node;
    fMesh = item.mesh;
    fTransforms = transforms;
    if (fCopy) FindPlace();
}

void QelGlassView::FindPlace() {
    fPlace = {};
    // A mesh with bones keeps the default place, which covers the frame and counts as unknown.
    if (fMesh->numBones == 0)
        fPlace = QelFindGlassPlace(fMesh->bbox, fTransforms.modelView, fTransforms.projection);
}

void QelGlassView::Show(const QelGLCachedMaterial& material, QelCgSurfaceShader& program) {
    const bool isGlass = IsGlass(fPass.scene, material) && program.CanBendView();
    // Begin() skips the place while there is no copy, but the first glass needs it for its size on
    // screen.
    if (isGlass && !fCopy) FindPlace();
    const QelGlassBody body = isGlass ? GetBody() : QelGlassBody{};
    const bool bends = body.size > 0 && PrepareCopy(material.material->ior);
    Blend(bends);
    if (!bends) return program.SetGlass({});
    // What they show would be painted over by the front.
    if (body.hidesBacks && fPlace.IsKnown() && !fPass.view.cut && !fPass.view.mirror)
        QelCullBackFaces(true);
    // Worked out once and reused for all glass of this view.
    if (!fBackdrop) fBackdrop = BackdropOf(fPass);
    program.SetBackdrop(*fBackdrop);
    const QelVector3 scale = ScaleOf(fTransforms.modelView);
    fGlass.size = body.size * std::max({scale.x, scale.y, scale.z});
    // Behind a ball they cross at about its radius.
    const float pixels = (fPlace.right - fPlace.left) / 2 * float(fGlass.width);
    // Larger bodies get a finer spread: 0.02 at 200 pixels across, never more than 0.1 (40 pixels
    // or fewer) nor less than 0.005 (800 or more).
    fGlass.spread = std::clamp(4 / pixels, 0.005f, 0.1f);
    fGlass.eyeToFrame = fTransforms.projection;
    program.SetGlass(fGlass);
}

bool QelGlassView::IsGlass(const QelSceneInput& scene, const QelGLCachedMaterial& material) {
    const QelRenderState& state = *scene.state;
    const float ior = material.material->ior;
    return material.isSeeThrough && ior > kQelLowestIOR && ior <= kQelHighestIOR &&
           state.currentRenderSettings.trueRefractions && !state.printPreview;
}

std::vector<bool> QelGlassView::FindGlass(const QelPassInput& pass) {
    const QelMaterialStore& materials = pass.caches.Materials();
    // Indexed by material number; a number without a cached material stays false.
    std::vector<bool> isGlass(size_t(materials.Count()));
    for (int i = 0; i < materials.Count(); i++)
        if (const QelGLCachedMaterial* material = materials.Get(i))
            isGlass[size_t(i)] = IsGlass(pass.scene, *material);
    return isGlass;
}

const QelGlassBody& QelGlassView::GetBody() {
    const auto [found, isNew] = fBodies.try_emplace(fMesh);
    // Measuring goes through all triangles, so it is done once per mesh, even if many nodes or
    // faces ask.
    if (isNew) found->second = QelGetGlassBody(*fMesh);
    return found->second;
}

// Before the first face of each mesh, so that it sees the glass behind it, but not itself.
bool QelGlassView::PrepareCopy(float ior) {
    // Further faces of the same node reuse the outcome. Copying again between them would put the
    // body's own front into the copy.
    if (!fPreparedFor.insert(fNode).second) return fCopy != nullptr;
    GLint samples = 0, viewport[4];
    glGetIntegerv(GL_SAMPLES, &samples);
    glGetIntegerv(GL_VIEWPORT, viewport);
    if (samples > 0 || !MakeCopy(viewport[2], viewport[3])) return false; // only see-through then
    // Each copy makes the driver finish what it draws. Small bodies side by side do with one.
    constexpr size_t kMost = 64;
    constexpr float kSmall = 128; // pixels across
    const bool isSmall = (fPlace.right - fPlace.left) / 2 * float(viewport[2]) < kSmall;
    const bool isOrthographic = fPass.view.camera->IsOrthographic();
    // A large body needs a new copy as soon as anything is missing from it, a small one only if it
    // shows one of the missing meshes. The limit of 64 keeps this search short, as it runs for
    // each glass node.
    const bool isUpToDate =
        fNew.size() < kMost && std::ranges::none_of(fNew, [&](const QelGlassPlace& other) {
            return !isSmall || fPlace.Shows(other, ior, isOrthographic);
        });
    if (isUpToDate) return true;
    CopyFrame(viewport);
    return fCopy != nullptr;
}

void QelGlassView::CopyFrame(const int (&viewport)[4]) {
    QelGLErrorCheckpoint();
    const auto [x, y, width, height] = viewport;
    const auto toPixel = [](float place, int size, int margin) {
        return std::clamp(int(std::clamp((place + 1) / 2, 0.0f, 1.0f) * float(size)) + margin, 0,
                          size);
    };
    // With greater(), max_element() finds the smallest value. The four sides thus enclose all the
    // missing places, and one rectangle brings the copy up to date.
    const auto farthest = [&](auto side, auto compare) {
        return std::invoke(side, *std::ranges::max_element(fNew, compare, side));
    };
    // The margins make up for rounding down and leave a pixel for filtering. In a frame 800 wide,
    // places from 0 to 0.5 give the pixels 399 to 602.
    const int left = toPixel(farthest(&QelGlassPlace::left, std::greater()), width, -1);
    const int right = toPixel(farthest(&QelGlassPlace::right, std::less()), width, 2);
    const int low = toPixel(farthest(&QelGlassPlace::low, std::greater()), height, -1);
    const int high = toPixel(farthest(&QelGlassPlace::high, std::less()), height, 2);
    fNew.clear();
    if (left >= right || low >= high) return;
    for (const QelGLTexture2D* copy : {&fCopy->colors, &fCopy->depths}) {
        const GLuint before = copy->currentBinding();
        glBindTexture(GL_TEXTURE_2D, copy->objectID());
        // The copy starts at 0 whatever the viewport's origin, so x and y are added only on the
        // side that is read.
        glCopyTexSubImage2D(GL_TEXTURE_2D, 0, left, low, x + left, y + low, right - left,
                            high - low);
        glBindTexture(GL_TEXTURE_2D, before);
    }
    if (glGetError() != GL_NO_ERROR) fCopy = nullptr; // the host's frame has no depth, say
}

bool QelGlassView::MakeCopy(int width, int height) {
    if (fCopy) return true;
    if (width < 1 || height < 1) return false;
    try {
        fCopy = &fPass.caches.MadeTextures().GetFrameCopy(width, height);
    } catch (const InternalException&) {
        return false;
    }
    // This one place is unknown, so Shows() is true for it and the first copy takes the whole
    // frame.
    fNew = {{}}; // all that was drawn so far
    const QelSceneInput& scene = fPass.scene;
    // The ground is handed over as a plane, moved by the camera's transform.
    if (scene.groundPlane) {
        const QelGroundPlane ground = QelGetGroundPlane(*scene.state, *scene.scene, false);
        fGlass.ground = QelTransformPlane(PlaneAt(ground.point, ground.normal),
                                          fPass.view.camera->GetCameraTransform());
    }
    fGlass.reach = 100 * Length(Extent(scene.scene->globalBoundingBox));
    fGlass.colors = fCopy->colors.objectID();
    fGlass.depths = fCopy->depths.objectID();
    fGlass.width = width;
    fGlass.height = height;
    fGlass.keepsTransmittance = fPass.target.keepsTransmittance;
    return true;
}

// What replaces the frame has a depth: other glass finds it there.
void QelGlassView::Blend(bool replaces) {
    // Besides saving calls, this protects fWroteDepth: a second call with true would store the
    // GL_TRUE set here instead of the earlier mask.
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
