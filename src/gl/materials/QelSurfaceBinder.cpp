#include "gl/materials/QelSurfaceBinder.h"

#include <GL/glew.h>

#include <algorithm>

#include "gl/camera/QelGLCamera.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelMeshToEye.h"
#include "gl/materials/QelFaceCulling.h"
#include "gl/materials/QelFixedMaterial.h"
#include "gl/materials/QelMakeSurfaceSky.h"
#include "gl/materials/QelMapTexture.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/views/QelScenePlacement.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "records/print/QelPrintSettings.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/frame/QelGroundPlaneFrame.h"
#include "scene/material/QelMaterials.h"
#include "scene/settings/QelRenderStyles.h"

namespace {

QelSurfaceVariant VariantOf(const QelPassInput& pass, const QelRenderMode& mode) {
    switch (mode.shading) {
        case k3DStyleUnlitTexture:
            return QelSurfaceVariant::kUnlitTexture;
        case k3DStylePaintMask:
            return QelSurfaceVariant::kPaintMask;
        case k3DStyleAllWhite:
            return QelSurfaceVariant::kUntextured;
        default:
            break;
    }
    const QelRenderState& state = *pass.scene.state;
    if (!QelFindShadowMap(pass.caches.Lights().Lights()) || pass.view.mirror ||
        state.lightingEffectsMode || !state.currentRenderSettings.render_shadows)
        return QelSurfaceVariant::kNoShadows;
    return pass.caches.Lights().Tally().softShadows ? QelSurfaceVariant::kSoftShadows
                                                    : QelSurfaceVariant::kHardShadows;
}

bool IsCut(const QelPassInput& pass) { return pass.view.cut || pass.view.mirror; }

// What every material looks like in the all-white style.
const QelMaterial& WhiteMaterial() {
    static const QelMaterial white = [] {
        QelMaterial material;
        QelInitMaterial(&material);
        material.ambient = {0, 0, 0};
        material.diffuse = {1, 1, 1};
        material.specular = {0.5f, 0.5f, 0.5f};
        material.shininess = 0.5f;
        return material;
    }();
    return white;
}

// Of the styles that show one map in place of the colours. The number is the host's.
QelMapType ShownMapOf(const QelRenderMode& mode) {
    const bool isThere = mode.mapSlot >= 0 && mode.mapSlot < kMax3DMapTypes;
    return isThere ? static_cast<QelMapType>(mode.mapSlot) : QelDiffuseMap;
}

bool PreviewsPrint(const QelSceneInput& scene) { return scene.state->printPreview && scene.print; }

QelSurfaceView ViewOf(const QelPassInput& pass, const QelRenderMode& mode) {
    const QelGLCamera& camera = *pass.view.camera;
    const QelBoundingBox9& box = pass.scene.scene->globalBoundingBox;
    QelSurfaceView view;
    view.worldToEye = camera.GetModelViewMatrix();
    view.worldToUnitBox =
        QelWorldToNormalizedUnitBBoxMatrix(&box, &pass.scene.state->documentScale.scale);
    if (pass.view.cut) view.clipPlane = *pass.view.cut;
    if (pass.view.mirror) view.mirrorPlane = pass.view.mirror->plane;
    const QelGroundPlaneFrame ground =
        QelGetGroundPlaneFrame({.scene = pass.scene.scene,
                                .state = pass.scene.state,
                                .groundPlane = pass.scene.groundPlane});
    view.worldToUV = ground.worldToPlane.value_or(QelSSEMatrix::Identity());
    view.sceneDiagonal = Length(Extent(box));
    view.flatShading = mode.shading == k3DStyleFlat || pass.scene.printVolumeView;
    view.strokes = mode.primitive != QelPrimitive::kTriangles;
    view.orthographic = camera.IsOrthographic();
    // Soft borders of lines and dots lie in the alpha alone.
    view.multipliesByAlpha = !view.strokes && !mode.exactColors;
    return view;
}

} // namespace

bool QelHasSurfacePrograms(const QelPassInput& pass) {
    return pass.caches.Shaders().ServesAllMaterials(VariantOf(pass, {}), IsCut(pass));
}

QelSurfaceBinder::QelSurfaceBinder(const QelPassInput& pass, const QelRenderMode& mode,
                                   QelMaterialShare share)
    : fPass(pass),
      fMode(mode),
      fShare(share),
      fVariant(VariantOf(pass, mode)),
      fShownMap(ShownMapOf(mode)),
      fView(ViewOf(pass, mode)),
      fSky(QelMakeSurfaceSky(pass)),
      fBackdrop(QelMakeSurfaceBackdrop(pass)) {
    fTransforms.projection = pass.view.camera->GetProjectionMatrix(QelViewPart::kTile);
}

QelSurfaceBinder::~QelSurfaceBinder() {
    if (fBound) fBound->Unbind();
    Blend(nullptr);
    QelUnbindFixedMaterial();
}

void QelSurfaceBinder::Begin(const QelDrawItem& item) {
    fTransforms.modelView = QelMeshToEye(fPass.view, item);
    fTransforms.flipNormals = IsMirroring(fTransforms.modelView);
    fMesh = item.mesh;
    fHasNormals = item.mesh->normals >= item.mesh->vertices;
    if (!fHasNormals) glNormal3f(0, 0, 0); // programs take the normals of the faces then
    QelSetFrontFaces(fTransforms.projection * fTransforms.modelView);

    constexpr uint32_t kCasting = QEL_DL_CASTS_SHADOWS | QEL_DL_CATCHER_CASTS_SHADOWS;
    const bool isOnMaps = item.renderFlags & kCasting && item.geometryIndex >= 0;
    fShadowOpacity = isOnMaps ? item.shadowOpacity : 0;
    const bool receives = item.renderFlags & QEL_DL_RECEIVES_SHADOWS;
    if (receives != fReceivesShadows) fPrepared.clear();
    fReceivesShadows = receives;
}

bool QelSurfaceBinder::IsOnTurn(const QelGLCachedMaterial& cached) const {
    if (fShare == QelMaterialShare::kAll) return true;
    // Without an opacity map, what would have holes is solid and hides what is behind it.
    const bool hasNoHoles = fVariant == QelSurfaceVariant::kUnlitTexture;
    const bool isSolid = !cached.isSeeThrough || (hasNoHoles && cached.material->transparency <= 0);
    if (fShare == QelMaterialShare::kSolidParts) return !isSolid && cached.maps[QelOpacityMap];
    return isSolid == (fShare == QelMaterialShare::kSolid);
}

void QelSurfaceBinder::ChooseParts(const QelGLCachedMaterial& cached) const {
    const bool isSolidOnTurn = fShare == QelMaterialShare::kSolidParts;
    if (!isSolidOnTurn && fShare != QelMaterialShare::kSoftParts) return;
    cached.maps[QelOpacityMap] ? glEnable(GL_ALPHA_TEST) : glDisable(GL_ALPHA_TEST);
    constexpr float kSolid = 0.9f; // compressed images are hardly anywhere quite white
    glAlphaFunc(isSolidOnTurn ? GL_GEQUAL : GL_LESS, kSolid);
}

bool QelSurfaceBinder::Bind(int material) {
    const QelGLCachedMaterial* cached = fPass.caches.Materials().Get(material);
    if (!cached || !IsOnTurn(*cached)) return false;
    QelCullBackFaces(fMode.cullBackFaces || !cached->material->twoSided);
    ChooseParts(*cached);

    QelShaderStore& shaders = fPass.caches.Shaders();
    QelCgSurfaceShader* program =
        QelRenderStatePreviewsMesh(*fPass.scene.state)
            ? shaders.ForGeometryPreview()
            : shaders.ForMaterial(material, fVariant, fShownMap, IsCut(fPass));
    Use(program, *cached);
    if (!program) QelBindFixedMaterial(fPass, *cached);
    return true;
}

bool QelSurfaceBinder::WantsFaceNormals() const {
    return (fView.flatShading || !fHasNormals) && !(fBound && fBound->CanShadeFlat());
}

void QelSurfaceBinder::Use(QelCgSurfaceShader* program, const QelGLCachedMaterial& cached) {
    const bool isOther = fBound != program;
    if (fBound && isOther) fBound->Unbind();
    fBound = program;
    if (!program) return Blend(nullptr);
    if (std::ranges::find(fPrepared, program) == fPrepared.end())
        PrepareProgram(*program);
    else if (isOther)
        program->BindShadowMaps(fPass.caches.Lights().Lights(), GetLightingLook());
    program->SetTransforms(fTransforms);
    SetMaterial(*program, cached);
    Blend(program);
    program->Bind();
}

void QelSurfaceBinder::Blend(const QelCgSurfaceShader* program) const {
    if (fView.multipliesByAlpha)
        fPass.target.ApplyBlending(program && program->CanMultiplyByAlpha());
}

QelLightingLook QelSurfaceBinder::GetLightingLook() const {
    QelLightingLook look;
    const QelImageBasedLight* sky = fPass.caches.Surroundings().Light();
    look.skyIntensity = sky && sky->isOn ? sky->light.intensity : 0;
    look.receivesShadows = fReceivesShadows;
    look.hurries = fPass.scene.state->renderQuality == kRenderQualityLow;
    look.shadowNoise = fPass.caches.MadeTextures().ShadowNoise();
    const QelRect tile = fPass.view.camera->GetTileRect();
    look.tileOrigin = {float(tile.left), float(tile.top)};
    if (fPass.view.mirror) look.mirror = QelSSEMatrix(fPass.view.mirror->matrix);
    return look;
}

void QelSurfaceBinder::PrepareProgram(QelCgSurfaceShader& program) {
    program.SetLights(fPass.caches.Lights().Lights(), GetLightingLook());
    program.SetView(fView);
    fPrepared.push_back(&program);
}

void QelSurfaceBinder::SetMaterial(QelCgSurfaceShader& program, const QelGLCachedMaterial& cached) {
    QelMaterialLook look;
    constexpr QelVector3 kPreviewAmbient = {0.2f, 0.2f, 0.2f};
    const bool previewsMesh = QelRenderStatePreviewsMesh(*fPass.scene.state);
    look.ambientLight = previewsMesh ? kPreviewAmbient : fPass.scene.ambientColor;
    look.noOwnLight = fPass.scene.state->currentRenderSettings.unlitMaterials;
    look.isSolid = fMode.exactColors || previewsMesh;
    look.lightingEffects = fPass.scene.state->lightingEffectsMode;
    if (PreviewsPrint(fPass.scene) && !fPass.scene.printVolumeView)
        look.printThreshold =
            fPass.scene.print->reliefMapsEnabled ? fPass.scene.print->OpacityThreshold : 0;
    look.printVolume = fPass.scene.printVolumeView;
    look.showsRepairs = fPass.scene.state->meshRepairView;
    // The ground mirrors what stands on it. The preview of a mesh knows no images.
    look.mirrorsNothing = previewsMesh || (!fPass.caches.Surroundings().Light() &&
                                           !cached.maps[QelSphereEnvironmentMap] &&
                                           !cached.material->isGroundPlaneMaterial);
    program.SetMaterial(
        fVariant == QelSurfaceVariant::kUntextured ? WhiteMaterial() : *cached.material, look);
    program.SetShadowOpacity(fShadowOpacity);
    program.SetSky(cached.maps[QelSphereEnvironmentMap] ? QelMakeSurfaceSky(fPass, &cached) : fSky);
    program.SetBackdrop(fBackdrop);
    SetMaps(program, cached);
    if (PreviewsPrint(fPass.scene)) SetPrint(program, cached);
}

void QelSurfaceBinder::SetPrint(QelCgSurfaceShader& program, const QelGLCachedMaterial& cached) {
    if (fPass.caches.Previews().Noise().NoiseOn) SetPrintNoise(program);
    const QelPrintSettings& print = *fPass.scene.print;
    program.SetBumpPreview(print.reliefMapsEnabled && print.bumpMapsEnabled,
                           print.reliefMapsEnabled && print.normalMapsEnabled);
    const QelTextureStore::Ref& bumps = cached.maps[QelBumpMap];
    if (!bumps) return program.SetPrintedBump(0.5f, 0.5f, 0, 0);
    const QelVector3 extent = Extent(fMesh->bbox);
    const float height = cached.material->maps[QelBumpMap].strength / 10 * print.previewBumpScale *
                         std::max({extent.x, extent.y, extent.z});
    program.SetPrintedBump(bumps->HalfRange(), bumps->Mean(), -height, height);
}

void QelSurfaceBinder::SetPrintNoise(QelCgSurfaceShader& program) {
    const QelVolumeNoiseDisplay& noise = fPass.caches.Previews().Noise();
    program.SetVolumeNoise(
        fPass.caches.MadeTextures().VolumeNoise(),
        {noise.HigherFrequencyMagnitudeReduction, noise.HigherFrequencyLookupOffset,
         noise.CubicCentimeterLookupScale, noise.NoiseMagnitude});
}

void QelSurfaceBinder::SetPaintSizes(QelCgSurfaceShader& program,
                                     const QelGLCachedMaterial& cached) {
    const QelRenderState& state = *fPass.scene.state;
    QelVector2 size = {0, 0};
    if (const QelTextureStore::Ref& painted = cached.maps[fShownMap])
        size = {float(painted->Width()), float(painted->Height())};
    program.SetPaintSizes({float(fPass.target.width), float(fPass.target.height)}, size,
                          state.facingFalloffStart, state.facingFalloffEnd);
}

void QelSurfaceBinder::SetMaps(QelCgSurfaceShader& program, const QelGLCachedMaterial& cached) {
    const auto set = [&](QelMapType from, QelMapType to) {
        const QelTextureMatProp& map = cached.material->maps[from];
        if (const auto texture = QelFindMapTexture(fPass.scene, cached, from))
            program.SetMap(to, texture->texture, texture->placement, {map.range[0], map.range[1]});
        else
            program.ClearMap(to);
    };
    SetPaintSizes(program, cached);
    // These styles show one map in place of the colours.
    if (fVariant == QelSurfaceVariant::kUnlitTexture || fVariant == QelSurfaceVariant::kPaintMask)
        return set(fShownMap, QelDiffuseMap);

    for (int slot = 0; slot < kMax3DMapTypes; slot++)
        if (slot != QelSphereEnvironmentMap && cached.maps[slot])
            set(static_cast<QelMapType>(slot), static_cast<QelMapType>(slot));
    if (const QelTextureStore::Ref& bumps = cached.maps[QelBumpMap])
        program.SetBump(bumps->Width(), bumps->Height(),
                        cached.material->maps[QelBumpMap].strength);
}
