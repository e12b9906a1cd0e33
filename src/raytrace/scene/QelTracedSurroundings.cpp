#include "raytrace/scene/QelTracedSurroundings.h"

#include <string>
#include <vector>

#include "base/QelLog.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelSSEMatrix.h"
#include "math/views/QelViewMatrices.h"
#include "raytrace/QelRaytraceRequest.h"
#include "raytrace/look/QelTracedBackdrops.h"
#include "raytrace/look/QelTracedLook.h"
#include "raytrace/look/QelTracedMaterials.h"
#include "raytrace/look/QelTracedObjects.h"
#include "raytrace/look/QelTracedTextures.h"
#include "raytrace/scene/QelTracedLights.h"
#include "records/QelLight.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/lights/QelLights.h"
#include "scene/settings/QelRenderStyles.h"

namespace {

constexpr float kClear[4] = {0, 0, 0, 0};
constexpr float kBlack[4] = {0, 0, 0, 1};
constexpr float kWhite[4] = {1, 1, 1, 1};
constexpr float kGrey[4] = {0.5f, 0.5f, 0.5f, 0};
constexpr int kMostViews = 16; // that can have a background of their own

// From directions in the scene to those of an image that is placed by `placement`.
QelMatrix DirectionsToImage(const QelSSEMatrix& placement) {
    return WithoutTranslation(
        QelComputeReflectionTextureMatrix(QelSSEMatrix::Identity(), placement));
}

QelSSEMatrix PlacementOf(const std::optional<QelLight>& light) {
    return light ? QelSSEMatrix(light->transform) : QelSSEMatrix::Identity();
}

// The image, or `colour` without one.
void Show(const ZYN::Ref<ZYN::ITexture2D>& image, const float color[4], float brightness,
          ZYN::IBackgroundShader* background) {
    background->setParameter("Brightness", brightness);
    background->setParameter("Background Color", color, 4);
    background->setParameter("Environment Map", image);
    background->setParameter("Use Constant Color", !image);
}

void LogLight(const std::optional<QelLight>& light, float brightness, bool hasImage) {
    if (!light) {
        QelLogPrint("\tZYN: No Image-Based Light detected, IBL will be disabled.\n");
        return;
    }
    QelLogPrint("\tZYN: Light '%s' successfully bound to raytracer as an IBL light.\n",
                light->name);
    QelLogPrint("\tZYN: Setting IBL shader brightness to %f.\n", brightness);
    if (!hasImage) QelLogPrint("\tZYN: Setting IBL shader to use constant color.\n");
}

ZYN::Ref<ZYN::ITexture2D> ImageOf(const QelTextureKey& key, QelTracedTextures* textures) {
    return textures->IsHidden(key) ? nullptr : textures->Get(key);
}

} // namespace

QelTracedSurroundings::QelTracedSurroundings(bool isPreview, ZYN::IContext& context)
    : fIsPreview(isPreview) {
    const char* className = isPreview ? "ConstantColorBackground" : "SphereMapBackground";
    for (auto* background : {&fSeen, &fReflected, &fLighting}) {
        *background = QelMade(context.createBackgroundShader(className));
        const bool sumsUp = background == &fLighting; // what falls on a surface, for drafts
        (*background)->setParameter("Derive Spherical Harmonics From Image", sumsUp);
        (*background)->setParameter("Background Color", kClear, 4);
    }
    if (isPreview) fReflected->setParameter("Background Color", kGrey, 4);
}

void QelTracedSurroundings::ShowIn(ZYN::IScene* scene) const {
    scene->setBackground0(fSeen);
    scene->setBackground1(fReflected);
    scene->setBackground2(fLighting);
}

void QelTracedSurroundings::Update(const QelRaytraceRequest& request, const QelTracedLook& look,
                                   const QelTracedMaterials& materials,
                                   QelTracedTextures* textures) const {
    const QelSSEMatrix sceneUp = SceneUp(request.scene.upAxis);
    const QelMatrix upright = DirectionsToImage(sceneUp);
    materials.SetAll("EnvironmentTransform", upright.m, 16);
    materials.SetAll("EnvironmentTransformLinearArray", upright.m, 16);

    const std::optional<QelLight> light = QelFindTracedSurroundingsLight(request);
    const bool isOn = light && light->specularOn;
    const float brightness = isOn ? light->intensity : 0;
    const float color[4] = {light ? light->color.x : 0, light ? light->color.y : 0,
                            light ? light->color.z : 0, 1};
    if (fIsPreview) return Show(nullptr, isOn ? color : kClear, brightness, fLighting.get());

    const QelMatrix turned = DirectionsToImage(PlacementOf(light));
    for (const auto& background : {fSeen, fReflected, fLighting})
        background->setParameter("EnvironmentTransform", turned.m, 16);

    ZYN::Ref<ZYN::ITexture2D> image;
    if (const auto key = QelDLGetGroundPlaneIBLTextureKey(&request.displayList))
        image = ImageOf(*key, textures);
    const ZYN::Ref<ZYN::ITexture2D> shining = isOn ? image : nullptr;
    LogLight(light, brightness, bool(shining));

    const QelVector3 tint = isOn ? QelLightGetImageTint(*light) : QelVector3{1, 1, 1};
    const float imageTint[4] = {tint.x, tint.y, tint.z, 1};
    for (const auto& background : {fSeen, fReflected})
        background->setParameter("Image Tint", imageTint, 4);
    Show(shining, isOn ? color : kClear, brightness, fLighting.get());
    if (request.renderState.iblOff && !look.printPreview)
        Show(nullptr, kGrey, 1, fReflected.get());
    else
        Show(shining, isOn ? color : light ? kBlack : kClear, brightness, fReflected.get());
    UpdateSeen(request, look, shining, textures);
}

void QelTracedSurroundings::UpdateSeen(const QelRaytraceRequest& request, const QelTracedLook& look,
                                       const ZYN::Ref<ZYN::ITexture2D>& light,
                                       QelTracedTextures* textures) const {
    const QelRenderState& state = request.renderState;
    // Numbers that are read from the pixels must not mix with a picture.
    const bool hasNone = look.printPreview || QelShowsExactColors(state.currentRenderSettings);
    const bool showsLight = light && state.backgroundFromIBL && !hasNone;
    std::vector<ZYN::Ref<ZYN::ITexture2D>> views;
    if (!hasNone && !showsLight) views = QelFindTracedBackdrops(request, textures);
    ZYN::Ref<ZYN::ITexture2D> image = views.empty() ? nullptr : views.front();
    const bool isPicture = image && state.backgroundMode == 0;
    if (showsLight)
        image = light;
    else
        fSeen->setParameter("Image Tint", kWhite, 4);
    QelLogPrint(image ? "\tZYN: Binding env map as texture....\n"
                      : "\tZYN EYE: Enabling constant color...\n");
    // Other images than pictures are prepared as lights, which takes long: neither a new picture nor
    // the former one may count as such in between.
    if (isPicture) fSeen->setParameter("Is a Regular Image", true);
    Show(image, kClear, 1, fSeen.get());
    fSeen->setParameter("Is a Regular Image", isPicture);
    for (int i = 0; i < kMostViews; ++i) {
        const std::string name = "Environment Map " + std::to_string(i);
        const bool hasOwn = views.size() > 1 && size_t(i) < views.size();
        fSeen->setParameter(name.c_str(), hasOwn ? views[i] : nullptr);
    }
}
