#include "raytrace/scene/QelTracedScene.h"

#include <algorithm>

#include "base/QelLog.h"
#include "raytrace/QelRaytraceRequest.h"
#include "raytrace/look/QelTracedObjects.h"
#include "raytrace/scene/QelTracedLights.h"
#include "records/QelDisplayList.h"
#include "records/QelLight.h"
#include "records/QelMaterial.h"
#include "records/QelRenderState.h"
#include "scene/material/QelTextureKeys.h"

namespace {

// Rays start this far from the surface that they leave, measured by the scene's size.
constexpr float kEpsilon = 1e-6f;

constexpr uint32_t kCullBackFaces = 1;
constexpr uint32_t kFastQuality = 2; // QelRenderSettings::qualityFactor

bool ShedsLight(const QelTextureKey& key, const QelDisplayList& displayList) {
    for (const QelMaterial* material : displayList.materials) {
        for (const int slot :
             {QelSphereEnvironmentMap, QelSelfIlluminationMap, QelImageBasedLightingMap}) {
            const auto used = QelMaterialGetTextureKey(material, slot);
            if (used && QelTextureKeyEquals(*used, key)) return true;
        }
    }
    return false;
}

} // namespace

QelTracedScene::QelTracedScene(const ZYN::Ref<ZYN::IContext>& context, bool isPreview)
    : fContext(context),
      fIsPreview(isPreview),
      fLights(QelMade(context->createLightCollection())),
      fTextures(context, isPreview) {}

QelTracedScene::~QelTracedScene() { Clear(); }

void QelTracedScene::Build(const QelRaytraceRequest& request) {
    if (fScene)
        QelLogPrint("\tZYN: Textures and shadows also changed, clearing Textures and Shaders...\n");
    QelLogPrint("\tZYN: Loading Scene into RT context...\n");
    Clear();
    fScene = QelMade(fContext->createScene());
    fMaterials.Create(request, *fContext);
    LoadGeometry(request);
}

bool QelTracedScene::HasGeometryChanged(const QelRaytraceRequest& request) const {
    return fContents.toolPaths ? fToolPaths.HasChanged(request) : fMeshes.HasChanged(request);
}

void QelTracedScene::LoadGeometry(const QelRaytraceRequest& request) {
    fScene->setRoot(nullptr);
    fShownSheet = fMeshGroup = nullptr;
    if (fContents.toolPaths) {
        fToolPaths.Load(request, fContents.visibleTools, &fMaterials, fLights, *fContext,
                        fScene.get());
        return;
    }
    fMeshGroup = fMeshes.Load(request, fContents, {fMaterials, fLights, *fContext});
    fScene->setRoot(fMeshGroup);
}

// What lies on the meshes.
void QelTracedScene::LoadMarks(const QelRaytraceRequest& request, Half* half) {
    half->wireframe.Load(request, fMaterials, fLights, *fContext, fScene.get());
    ShowSheet(nullptr);
    half->sheet.Clear();
    half->sheetPlace = nullptr;
    const QelTracedCutMarks marks = QelDescribeCutMarks(request);
    if (!marks.sheet) return;
    half->sheetPlace = QelMade(fContext->createGeometryGroupInst());
    half->sheet.Load(marks, *fContext, half->sheetPlace.get());
}

void QelTracedScene::ShowSheet(const ZYN::Ref<ZYN::IGeometryGroupInst>& place) {
    if (!fMeshGroup || place == fShownSheet) return;
    if (fShownSheet) fMeshGroup->removeChild(fShownSheet);
    fShownSheet = place;
    if (place) fMeshGroup->addChild(place);
}

void QelTracedScene::UpdateClipping(const QelRaytraceRequest& request) {
    const bool cuts = request.clipPlane && !fIsPreview;
    if (cuts) {
        const auto plane = QelMade(fContext->createClipper("ClippingPlane"));
        const QelVector4& equation = *request.clipPlane;
        plane->setParameter("Plane Equation", &equation.x, 4);
        fScene->setClipper(plane);
        QelLogPrint("\tZYN: Clip plane enabled - passed clip plane equation ABCD = %f %f %f %f\n",
                    equation.x, equation.y, equation.z, equation.w);
    } else {
        QelLogPrint("\tZYN: Clip plane disabled.\n");
    }
    fScene->setClipping(cuts);
    fScene->setParameter("Clip Only Direct View", request.otherSideIsSeen);
}

// How surfaces see each other and their surroundings.
void QelTracedScene::UpdateIndirectLight(const QelRaytraceRequest& request) {
    const QelRenderSettings& settings = request.settings;
    fMaterials.SetAll("TrueReflections", settings.trueReflections != 0);
    fMaterials.SetAll("TrueRefractions", settings.trueRefractions != 0);

    // Surroundings that throw no shadows stand for all the light that comes back from surfaces.
    const std::optional<QelLight> light = QelFindTracedSurroundingsLight(request);
    const bool isFinal = request.renderState.renderQuality == kRenderQualityFinal;
    const bool seesSurfaces = isFinal && settings.progressiveInterreflection && !fIsPreview &&
                              settings.qualityFactor != kFastQuality && (!light || light->isOn);
    QelLogPrint("\tZYN: Setting advanced illumination to %d\n", int(seesSurfaces));
    fMaterials.SetAll("Diffuse Inter-reflection", seesSurfaces);
}

void QelTracedScene::FollowHost(const QelRaytraceRequest& request) {
    if (&request.scene != fHostScene) Clear();
    fTextures.SetHost(request.renderState, request.inBetween);
    if (!fScene) return;
    if (DescribeShown(request) != fShown)
        ShowHalf(request);
    else if (request.views.number.count > 1) // each eye has its own background
        fHalves[size_t(fShown.half)].surroundings->Update(request, QelDescribeLook(request),
                                                          fMaterials, &fTextures);
}

QelTracedScene::Shown QelTracedScene::DescribeShown(const QelRaytraceRequest& request) {
    return {request.half.number, request.clipPlane.has_value(), request.showsGround};
}

void QelTracedScene::Update(const QelRaytraceRequest& request) {
    fTextures.SetHost(request.renderState, request.inBetween);
    fTextures.DropIncomplete();
    fHostScene = &request.scene;
    const QelTracedContents contents = QelDescribeContents(request, fContents);
    const bool rebuild =
        !fScene || fMustRebuild || contents != fContents || fMaterials.HasOtherSides(request);
    fContents = contents;
    if (rebuild) {
        Build(request);
    } else if (HasGeometryChanged(request)) {
        QelLogPrint("\tZYN: Meshes have changed, rebuilding meshes...\n");
        if (contents.toolPaths || !fMeshes.Follow(request, {fMaterials, fLights, *fContext}))
            LoadGeometry(request);
        for (Half& half : fHalves)
            half.wireframe.Outdate();
    }
    const float size = QelTracedSceneSize(request);
    fScene->setRayEpsilon(size > 0 ? size * kEpsilon : kEpsilon);
    ShowHalf(request);
    fMeshes.UpdateShadowOpacity();
}

void QelTracedScene::ShowHalf(const QelRaytraceRequest& request) {
    fShown = DescribeShown(request);
    Half& half = fHalves[size_t(fShown.half)];
    const QelTracedLook look = QelDescribeLook(request);
    if (!half.surroundings) half.surroundings.emplace(fIsPreview, *fContext);
    half.surroundings->ShowIn(fScene.get());
    if (!fContents.toolPaths) {
        if (half.wireframe.HasChanged(request)) LoadMarks(request, &half);
        half.wireframe.ShowIn(fScene.get());
        ShowSheet(half.sheetPlace);
    }
    if (request.half.count == 1) fHalves[size_t(1 - fShown.half)] = {};

    const QelShownMeshes meshes = QelDescribeShownMeshes(request.settings);
    // It hides no lines from an eye below it: it is seen through from there.
    fMeshes.Show(request.showsGround && meshes == QelShownMeshes::All,
                 meshes == QelShownMeshes::AsCover);
    fScene->setParameter("Without Triangles", meshes == QelShownMeshes::None);
    if (request.settings.passFlag)
        fScene->enableCulling(kCullBackFaces);
    else
        fScene->disableCulling(kCullBackFaces);
    UpdateClipping(request);
    fMaterials.Update(request, look, &fTextures);
    half.surroundings->Update(request, look, fMaterials, &fTextures);
    UpdateIndirectLight(request);
    half.wireframe.UpdateColors(request, look.printPreview);
    half.sheet.UpdateColor(request);
    QelLoadTracedLights(request, look.printPreview, *fContext, *fScene, fLights.get());
}

void QelTracedScene::UpdateTexture(const QelTextureKey& key, const QelRect& changed,
                                   const QelRenderState& renderState,
                                   const QelDisplayList& displayList) {
    fTextures.SetHost(renderState, nullptr); // the next render tells who makes pictures in between
    if (key.fQuillmereID < 0) {
        QelTextureKey hidden = key;
        hidden.fQuillmereID = ~key.fQuillmereID;
        fTextures.Hide(hidden);
        return;
    }
    fTextures.Show(key);
    // An image that sheds light is made anew, with all that is derived from it.
    if (ShedsLight(key, displayList) || !fTextures.ForgetPixels(key, changed))
        fTextures.Drop(key.fQuillmereID);
}

void QelTracedScene::ReleaseTextures() {
    fTextures.Clear();
    fContext->flushTextureCache();
}

void QelTracedScene::Clear() {
    // The scene goes first: its meshes read data that the others own.
    fScene = nullptr;
    fShownSheet = fMeshGroup = nullptr;
    fMeshes.Clear();
    fHalves = {};
    fToolPaths.Clear();
    fMaterials.Clear();
    ReleaseTextures();
    fMustRebuild = false;
}
