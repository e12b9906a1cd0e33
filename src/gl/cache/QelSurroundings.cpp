#include "gl/cache/QelSurroundings.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/frame/QelGLView.h"
#include "gl/frame/QelSceneInput.h"
#include "math/shapes/QelRectangle.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/lights/QelLights.h"
#include "scene/settings/QelRenderTiles.h"
#include "scene/textures/QelViewImages.h"

namespace {

constexpr int kMostPictures = 1024;

// The position of the view's eye: 0 is the leftmost, 1 the rightmost.
float PositionOf(const QelGLView& view, const QelRenderState& state) {
    // The host may put the views together itself, and ask for one of them.
    const auto asked =
        QelViewNumber::FromHost(state.currentRenderSettings.stereoViewIndex, state.viewCount);
    const QelViewNumber shown = asked.Exists() ? asked : view.number;
    return QelRenderStateGetStereoViewPosition(state, shown.PlaceFromLeft(), shown.count);
}

// How often a picture may be halved and still fill the document.
int LevelFor(const QelImageSize& picture, const QelRect& document, bool isInteractive) {
    constexpr int kSmallest = 256, kLargest = 1024, kMostLevels = 11;
    const float width = float(WidthOf(document));
    const float height = float(HeightOf(document));
    if (width <= 0 || height <= 0) return 0;
    const float scale = isInteractive ? 0.25f : 1;
    const float ratio = (float(picture.height) / height + float(picture.width) / width) / 2 / scale;
    int level = ratio > 1 ? std::min(int(std::lround(std::log2(ratio))), kMostLevels) : 0;
    const int side = std::max(picture.width, picture.height);
    while (level < kMostLevels && side >> level > kLargest)
        ++level;
    while (level > 0 && side >> level < kSmallest)
        --level;
    return level;
}

bool SameColor(const QelVector3& a, const QelVector3& b) {
    return a.x == b.x && a.y == b.y && a.z == b.z;
}

} // namespace

void QelSurroundings::Refresh(const QelSceneInput& scene, QelTextureStore& textures,
                              const QelGLSupports& supports) {
    if (!scene.displayList) return Clear();
    RefreshLight(scene, textures, supports);
    RefreshPictures(scene, textures, supports);
}

void QelSurroundings::Clear() {
    fLight.reset();
    fPictures.clear();
}

void QelSurroundings::RefreshLight(const QelSceneInput& scene, QelTextureStore& textures,
                                   const QelGLSupports& supports) {
    QelDLNode* node = QelDLGetSurroundingsNode(scene.displayList);
    if (!node) return fLight.reset();
    node->light->transform = node->matrix;

    const std::optional<QelImageBasedLight> before = std::exchange(fLight, QelImageBasedLight{});
    fLight->light = QelLightCopyWithFiniteColor(*node->light);
    fLight->light.next = nullptr;
    fLight->isOn = node->light->specularOn;
    QelTextureWish wish;
    wish.slot = QelImageBasedLightingMap;
    if (const auto key = QelDLGetGroundPlaneIBLTextureKey(scene.displayList)) {
        wish.key = *key;
        fLight->image = textures.Get(wish, *scene.state, supports);
    }

    const bool isSame = before && before->image == fLight->image &&
                        SameColor(before->light.color, fLight->light.color);
    if (isSame)
        fLight->irradiance = before->irradiance;
    else if (fLight->image)
        fLight->irradiance = QelFetchHarmonics(wish.key, *scene.state, fLight->light.color);
    else
        fLight->irradiance = QelComputeHarmonics(nullptr, fLight->light.color);
    fLight->sun = QelFindSkySun(fLight->irradiance);
}

std::optional<QelLight> QelSurroundings::Sun() const {
    if (!fLight || !fLight->isOn || !fLight->light.isOn) return std::nullopt;
    return QelMakeSunLight(fLight->sun, fLight->light);
}

void QelSurroundings::RefreshPictures(const QelSceneInput& scene, QelTextureStore& textures,
                                      const QelGLSupports& supports) {
    const int count = scene.state->backgroundImageCount;
    QEL_ASSERT(count <= kMostPictures, "The render state has too many background images", count);
    if (count > kMostPictures) return;
    fPictures.clear();
    QelTextureWish wish;
    wish.slot = QelSphereEnvironmentMap;
    const auto key = QelDLGetGroundPlaneEnvironmentKey(scene.displayList);
    if (count < 1 || !key) return;
    wish.key = *key;

    wish.stripCount = count;
    for (wish.strip = 0; wish.strip < count; ++wish.strip) {
        QelTextureStore::Ref picture = textures.Get(wish, *scene.state, supports);
        if (!picture) return fPictures.clear();
        fPictures.push_back(std::move(picture));
    }
}

bool QelSurroundings::AreAllAround(const QelRenderState& state) const {
    return state.backgroundMode || (state.backgroundFromIBL && fLight && fLight->image);
}

std::optional<QelGLInBetweenImage> QelSurroundings::Behind(const QelSceneInput& scene,
                                                           const QelGLView& view,
                                                           QelGLInBetweenImages* inBetween) const {
    const auto show = [](const QelTextureStore::Ref& image) {
        return QelGLInBetweenImage{image->GLID(), image->Width(), image->Height()};
    };
    const QelRenderState& state = *scene.state;
    if (state.backgroundFromIBL && fLight && fLight->image) {
        if (!fLight->isOn) return std::nullopt;
        return show(fLight->image);
    }
    if (fPictures.empty()) return std::nullopt;
    if (fPictures.size() == 1) return show(fPictures.front());

    const float position = PositionOf(view, state);
    if (inBetween) {
        const QelTextureStore::Ref& first = fPictures.front();
        const std::vector<QelTextureKey> sources = QelSplitViewImage(
            first->Wish().key, int(fPictures.size()), state.currentRenderSettings.stereoParameter);
        const int level = LevelFor(first->SourceSize(), view.camera->GetViewRect(),
                                   state.renderQuality == kRenderQualityLow);
        if (const auto image = inBetween->GetImage(sources, position, level)) {
            QelLogPrint("Interpolation complete, result image size is %d x %d\n", image->width,
                        image->height);
            return image;
        }
    }
    return show(fPictures[size_t(std::lround(position * float(fPictures.size() - 1)))]);
}
