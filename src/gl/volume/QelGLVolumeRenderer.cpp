#include "gl/volume/QelGLVolumeRenderer.h"

#include <GL/glew.h>

#include <algorithm>
#include <set>
#include <utility>

#include "base/QelLog.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLSupports.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/volume/QelVolumeSlices.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/section/QelSectionSheet.h"
#include "scene/settings/QelCrossSection.h"
#include "scene/settings/QelRenderStyles.h"

namespace {

bool IsSurface(const QelRenderSettings& settings) {
    return QelDrawsFacesIn(settings, k3DStyleVolumeFromSurface);
}

bool ShowsVolume(const QelRenderSettings& settings) {
    return settings.renderVolume || IsSurface(settings);
}

bool HasStyle(const QelRenderSettings& settings, uint64_t styles) {
    return !IsSurface(settings) && (settings.volume_style & styles);
}

QelVolumeLook LookOf(const QelRenderSettings& settings, const QelVolumeTexture& texture,
                     QelVolumeLook::Part part) {
    using Colors = QelVolumeLook::Colors;
    if (part == QelVolumeLook::Part::kCutPlane) return {.part = part, .colors = Colors::kByDensity};
    if (IsSurface(settings)) return {.part = part, .hasOpacity = true};
    const bool isBody = part == QelVolumeLook::Part::kInside; // a cut face is flat
    if (HasStyle(settings, k3DStyleVolumeShaded))
        return {.part = part,
                .colors = Colors::kSolid,
                .hasOpacity = texture.HasOpacity(),
                .isShaded = isBody};
    const bool isNormal = HasStyle(settings, k3DStyleVolumeNormalBlended);
    return {
        .part = part,
        .colors = isNormal ? Colors::kOwn : Colors::kByDensity,
        .hasOpacity = isNormal && texture.HasOpacity(),
        .usesTransferTables = HasStyle(settings, k3DStyleVolumeTransferFunction),
        .isShaded = isBody && settings.volumeOption == 1 && !HasStyle(settings, k3DStyleVolumeMIP)};
}

// How many slices there are for each voxel on the way through the volume.
float SliceShare(const QelRenderSettings& settings, bool isQuick) {
    const bool isSolid = HasStyle(settings, k3DStyleVolumeShaded);
    const bool showsGradient =
        isSolid ||
        (settings.volumeOption == 1 &&
         HasStyle(settings, k3DStyleVolumeAlphaBlended | k3DStyleVolumeTransferFunction));
    return (showsGradient ? 2.0f : 1.0f) / (isQuick && !isSolid ? 3.0f : 1.0f);
}

// The part of the volume's thickness that one slice stands for.
float OpacityShare(const QelRenderSettings& settings, const QelBoundingBox9& box, float thickness) {
    const QelVector3 extent = Extent(box);
    if (HasStyle(settings, k3DStyleVolumeMIP)) return 1;
    if (HasStyle(settings, k3DStyleVolumeAlphaBlended | k3DStyleVolumeTransferFunction |
                               k3DStyleVolumeShaded))
        return thickness / std::min({extent.x, extent.y, extent.z});
    return 2 * thickness / extent.z;
}

void SetBlending(bool showsDensest) {
    glEnable(GL_BLEND);
    if (showsDensest) {
        glBlendFunc(GL_ONE, GL_ONE);
        glBlendEquationSeparate(GL_MAX, GL_MIN);
        return;
    }
    glBlendEquation(GL_FUNC_ADD);
    glBlendFuncSeparate(GL_ONE, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE_MINUS_SRC_ALPHA);
}

void DrawPolygon(const QelSlicePolygon& slice, const QelBoundingBox9& box,
                 const QelBoundingBox9& coordinates) {
    if (slice.IsEmpty()) return;
    const QelVector3 extent = Extent(box), range = Extent(coordinates);
    glBegin(GL_POLYGON);
    for (const QelVector3& point : slice.Points()) {
        glTexCoord3f(coordinates.xMin + (point.x - box.xMin) / extent.x * range.x,
                     coordinates.yMin + (point.y - box.yMin) / extent.y * range.y,
                     coordinates.zMin + (point.z - box.zMin) / extent.z * range.z);
        glVertex3f(point.x, point.y, point.z);
    }
    glEnd();
}

// A voxel in the texture, and its shape: the width is 1.
std::pair<QelVector3, QelVector3> VoxelSizes(const QelVolumeTexture& texture,
                                             const QelBoundingBox9& box) {
    const QelVolumeSize& size = texture.Size();
    const QelVector3 inTexture = {1.0f / float(size.width), 1.0f / float(size.height),
                                  1.0f / float(size.depth)};
    const QelVector3 extent = Extent(box), range = Extent(texture.Coordinates());
    const QelVector3 inObject = {extent.x / range.x * inTexture.x, extent.y / range.y * inTexture.y,
                                 extent.z / range.z * inTexture.z};
    return {inTexture, inObject / inObject.x};
}

// Cards that are known not to draw volumes.
bool IsRefused(const QelGLTarget& target) {
    return target.supports &&
           target.supports->fRendererLowerCase.find("7900 gt") != std::string::npos;
}

} // namespace

void QelGLVolumeRenderer::Draw(const QelSceneInput& scene, const QelGLView& view,
                               const QelGLTarget& target) {
    if (std::exchange(fAreStale, false)) fTextures.clear();
    const QelRenderState& state = *scene.state;
    const Frame frame = {.scene = scene,
                         .camera = *view.camera,
                         .toClip = view.camera->GetProjectionMatrix(QelViewPart::kTile) *
                                   view.camera->GetModelViewMatrix(),
                         .volumes = FindVolumes(scene, view, target),
                         .sides = QelGetCutSides(state, *view.camera),
                         .besideSurfaces = view.cut.has_value()};
    if (frame.volumes.empty()) return;
    std::vector<QelPlacedBox> boxes;
    for (const Volume& volume : frame.volumes)
        boxes.push_back({volume.box, volume.toWorld});
    if (state.currentRenderSettings.face_style == k3DStyleFaceIDs) {
        scene.state->faceIDsInBoundingBoxMode = 1;
        return QelDrawVolumeIDs(*view.camera, boxes);
    }

    if (IsRefused(target) || !fPicture.Prepare(target)) {
        QelLogPrint("--- Volume Rendering NOT SUPPORTED!\n");
        QelLogPrint("!Volume rendering failed, returning empty buffer!\n");
        return;
    }
    QelLogPrint("Brick Array Count: Drawing %d bricks\n", int(frame.volumes.size()));
    {
        const QelVolumePicture::Drawing drawing(fPicture);
        DrawEdges(frame, boxes);
        DrawVolumes(frame);
    }
    fPicture.DrawInto(target);
    if (!frame.besideSurfaces) QelDrawVolumeDepth(*view.camera, boxes);
    QelGLAssertNoError();
}

void QelGLVolumeRenderer::DrawEdges(const Frame& frame, std::span<const QelPlacedBox> boxes) {
    const QelRenderSettings& current = frame.scene.state->currentRenderSettings;
    for (const QelCutSide& side : frame.sides) {
        const QelRenderSettings* settings = side.settings;
        if (!settings->render_edges || (frame.besideSurfaces && !IsSurface(*settings))) continue;
        constexpr QelVector3 kWhite = {1, 1, 1};
        const bool isCurrent = settings == &current;
        const QelVolumeStroke stroke = {.color = isCurrent ? settings->edgeColor : kWhite,
                                        .width = settings->lineWidth,
                                        .showsCut = isCurrent || !current.render_edges};
        QelDrawVolumeEdges(frame.camera, boxes, stroke, side.cutInWorld);
    }
}

std::vector<QelGLVolumeRenderer::Volume> QelGLVolumeRenderer::FindVolumes(
    const QelSceneInput& scene, const QelGLView& view, const QelGLTarget& target) {
    const QelRenderState& state = *scene.state;
    const auto anySide = [&](const auto& is) {
        return is(state.currentRenderSettings) ||
               (state.clipPlane.enabled && is(state.contextRenderSettings));
    };
    const bool showsSurfaces = anySide(IsSurface);
    const bool showsImages = !showsSurfaces || anySide([](const QelRenderSettings& settings) {
        return settings.renderVolume && !IsSurface(settings);
    });
    std::vector<Volume> volumes;
    std::set<const QelMesh*> shown;
    if (!scene.displayList) return volumes;
    for (const QelDrawItem& item : QelWalkScene(scene.displayList->rootNode)) {
        const QelBoundingBox9& box = item.mesh->untransformedBBox;
        if (item.mesh->meshKind == kQelMeshGroundPlane || !QelDLIsNodeVisible(item.node) ||
            !(showsSurfaces || item.isVolume) || CountFlatAxes(box) > 0)
            continue;
        shown.insert(item.mesh);
        if (showsSurfaces && !fSurfaceTexture)
            fSurfaceTexture = QelVolumeTexture::MakePlain(0xFF0000FF); // opaque blue
        const QelVolumeTexture* plain = showsSurfaces ? fSurfaceTexture.get() : nullptr;
        const QelVolumeTexture* images =
            showsImages && item.isVolume ? GetTexture(scene, *item.mesh, target) : plain;
        if (images || plain) volumes.push_back({images, plain, box, item.transform});
    }
    std::erase_if(fTextures, [&](const auto& entry) { return !shown.contains(entry.first); });

    const auto depth = [&](const Volume& volume) {
        const QelVector3 centre = TransformPoint(volume.toWorld, Centre(volume.box));
        return TransformPoint(view.camera->GetModelViewMatrix(), centre).z;
    };
    std::stable_sort(volumes.begin(), volumes.end(),
                     [&](const Volume& a, const Volume& b) { return depth(a) < depth(b); });
    return volumes;
}

const QelVolumeTexture* QelGLVolumeRenderer::TextureFor(const Volume& volume,
                                                        const QelRenderSettings& settings) {
    return IsSurface(settings) ? volume.plain : volume.images;
}

const QelVolumeTexture* QelGLVolumeRenderer::GetTexture(const QelSceneInput& scene,
                                                        const QelMesh& mesh,
                                                        const QelGLTarget& target) {
    std::unique_ptr<QelVolumeTexture>& texture = fTextures[&mesh];
    if (!texture || texture->SliceCount() != mesh.faces)
        texture =
            QelVolumeTexture::Load(scene, mesh, target.supports ? target.supports->fTotalVRAM : 0);
    if (!texture)
        QelLogPrint("ERROR: Uninitialized brick texture at %s:%d\n", __FILE_NAME__, __LINE__);
    return texture.get();
}

void QelGLVolumeRenderer::DrawVolumes(const Frame& frame) {
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    glDepthMask(GL_FALSE);
    for (const QelCutSide& side : frame.sides) {
        if (&side != &frame.sides.front()) DrawCutFaces(frame);
        if (!ShowsVolume(*side.settings)) continue;
        for (const Volume& volume : frame.volumes)
            DrawSide(frame, side, volume);
    }
}

void QelGLVolumeRenderer::DrawSide(const Frame& frame, const QelCutSide& side,
                                   const Volume& volume) {
    const QelRenderSettings& settings = *side.settings;
    const QelVolumeTexture* texture = TextureFor(volume, settings);
    QelCgVolumeShader* shader = SetUpShader(frame, settings, volume, QelVolumeLook::Part::kInside);
    if (!shader) return;
    shader->SetModelViewProjection(frame.toClip * volume.toWorld);
    shader->Bind();

    const bool isQuick = frame.scene.state->renderQuality == kRenderQualityLow;
    const QelSSEMatrix toEye = frame.camera.GetModelViewMatrix() * volume.toWorld;
    const QelVolumeSlices slices(volume.box, {toEye[2], toEye[6], toEye[10]}, texture->Size(),
                                 SliceShare(settings, isQuick));
    QelLogPrint("VOLUME RENDERING> Emitting %d Slices...\n", slices.Count());
    const bool isShaded = !isQuick || HasStyle(settings, k3DStyleVolumeShaded);
    glColor4f(isShaded ? 1 : 0, 1, 1, OpacityShare(settings, volume.box, slices.Thickness()));
    for (int i = 0; i < slices.Count(); ++i) {
        QelSlicePolygon slice = slices.Get(i);
        if (side.cutInWorld)
            slice = QelClipToPlane(slice, QelTransformPlane(*side.cutInWorld, volume.toWorld));
        DrawPolygon(slice, volume.box, texture->Coordinates());
    }
    shader->Unbind();
}

// The cut faces lie between the two sides, on the sheet that shows the plane.
void QelGLVolumeRenderer::DrawCutFaces(const Frame& frame) {
    const QelRenderState& state = *frame.scene.state;
    const float4 plane = *frame.sides.front().cutInWorld;
    const QelRenderSettings& settings = ShowsVolume(state.currentRenderSettings)
                                            ? state.currentRenderSettings
                                            : state.contextRenderSettings;
    if (!ShowsVolume(settings)) return;
    glColor4f(1, 1, 1, 1);
    if (state.clipPlane.drawPlane) DrawSheet(frame, settings);
    if (!state.clipPlane.drawIntersection) return;
    for (const Volume& volume : frame.volumes) {
        QelCgVolumeShader* shader =
            SetUpShader(frame, settings, volume, QelVolumeLook::Part::kCutFace);
        if (!shader) continue;
        shader->SetModelViewProjection(frame.toClip * volume.toWorld);
        shader->Bind();
        DrawPolygon(QelSliceBox(volume.box, QelTransformPlane(plane, volume.toWorld)), volume.box,
                    TextureFor(volume, settings)->Coordinates());
        shader->Unbind();
    }
}

void QelGLVolumeRenderer::DrawSheet(const Frame& frame, const QelRenderSettings& settings) {
    const auto sheet = QelGetSectionSheet(*frame.scene.state, frame.scene.scene->globalBoundingBox);
    QelCgVolumeShader* shader =
        SetUpShader(frame, settings, frame.volumes.front(), QelVolumeLook::Part::kCutPlane);
    if (!shader || !sheet) return;
    shader->SetModelViewProjection(frame.toClip);
    shader->Bind();
    glBegin(GL_QUADS);
    for (const QelVector3& corner : *sheet)
        glVertex3f(corner.x, corner.y, corner.z);
    glEnd();
    shader->Unbind();
}

QelCgVolumeShader* QelGLVolumeRenderer::SetUpShader(const Frame& frame,
                                                    const QelRenderSettings& settings,
                                                    const Volume& volume,
                                                    QelVolumeLook::Part part) {
    const QelRenderState& state = *frame.scene.state;
    const QelVolumeTexture* texture = TextureFor(volume, settings);
    if (!texture) return nullptr;
    const QelVolumeLook look = LookOf(settings, *texture, part);
    QelCgVolumeShader* shader = fShaders.Get(state.shaderProviderFunction, look);
    if (!shader) return nullptr;
    if (look.usesTransferTables) {
        if (!fTransferTexture) fTransferTexture = std::make_unique<QelTransferTexture>();
        fTransferTexture->Update(settings);
    }
    const bool showsDensest = HasStyle(settings, k3DStyleVolumeMIP);
    constexpr float kSurfaceOpacity = 10;
    const auto [inTexture, inObject] = VoxelSizes(*texture, volume.box);
    shader->SetVolume(texture->objectID());
    shader->SetVoxelSize(inTexture, inObject);
    shader->SetOpacity(look.usesTransferTables ? fTransferTexture->objectID() : 0,
                       IsSurface(settings) ? kSurfaceOpacity : settings.volumeParameter,
                       showsDensest);
    shader->SetCutColors(state.clipPlane, part == QelVolumeLook::Part::kCutPlane);
    SetBlending(showsDensest);
    return shader;
}

void QelGLVolumeRenderer::UpdateTexture(const QelSceneInput& scene, const QelTextureKey& key) {
    for (const auto& [mesh, texture] : fTextures)
        if (texture) texture->Update(scene, key);
}
