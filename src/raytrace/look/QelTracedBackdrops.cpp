#include "raytrace/look/QelTracedBackdrops.h"

#include <algorithm>
#include <cmath>

#include "raytrace/QelRaytraceRequest.h"
#include "raytrace/look/QelTracedTextures.h"
#include "raytrace/look/QelTracedViews.h"
#include "records/QelDrawBuffer.h"
#include "records/QelRenderState.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/frame/QelViewNumber.h"
#include "scene/settings/QelRenderTiles.h"
#include "scene/textures/QelViewImages.h"

namespace {

constexpr int kMostImages = 1024;

// Whether the picture's first view is the rightmost one.
bool BeginsRight(const QelRaytraceViews& views) {
    if (!views.sideBySide.empty())
        return views.sideBySide.front().position > views.sideBySide.back().position;
    return views.allAtOnce && !views.anaglyph;
}

// Which view of its set the picture shows at `place`.
QelViewNumber NumberOf(int place, const QelRaytraceRequest& request) {
    const QelRenderState& state = request.renderState;
    const QelRenderSettings& settings = state.currentRenderSettings;
    // The host may put the views together itself, and ask for one of them.
    const auto asked = QelViewNumber::FromHost(settings.stereoViewIndex, state.viewCount);
    if (settings.stereoEnabled && asked.Exists()) return asked;
    if (request.views.number.count > 1) return request.views.number;
    const int views = QelCountTracedViews(request);
    return BeginsRight(request.views) ? QelViewNumber{place, views}
                                      : QelViewNumber::FromLeft(place, views);
}

} // namespace

std::vector<ZYN::Ref<ZYN::ITexture2D>> QelFindTracedBackdrops(const QelRaytraceRequest& request,
                                                              QelTracedTextures* textures) {
    const QelRenderState& state = request.renderState;
    const int images = std::min(state.backgroundImageCount, kMostImages);
    const auto found = QelDLGetGroundPlaneEnvironmentKey(&request.displayList);
    if (images < 1 || !found || textures->IsHidden(*found)) return {};
    QelTextureKey key = *found;

    std::vector<ZYN::Ref<ZYN::ITexture2D>> backdrops;
    const auto add = [&](const ZYN::Ref<ZYN::ITexture2D>& texture) {
        if (texture) backdrops.push_back(texture);
    };
    if (images == 1) {
        add(textures->Get(key));
        return backdrops;
    }
    const QelRenderSettings& settings = state.currentRenderSettings;
    QelInterpolatedTextureKey between = {QelSplitViewImage(key, images, settings.stereoParameter)};
    for (int place = 0; place < QelCountTracedViews(request); ++place) {
        const QelViewNumber number = NumberOf(place, request);
        between.position =
            QelRenderStateGetStereoViewPosition(state, number.PlaceFromLeft(), number.count);
        const auto nearest = size_t(std::lround(between.position * float(images - 1)));
        add(request.inBetween
                ? textures->Get(between)
                : textures->Get(between.sources[std::min(nearest, between.sources.size() - 1)]));
    }
    return backdrops;
}

void QelPlaceTracedBackdrop(const QelRaytraceRequest& request, bool mirrored,
                            ZYN::IBackgroundShader* background) {
    const QelRect& canvas = request.target.allTileRect;
    const QelRect& place = request.renderState.backgroundRect;
    const bool hasPlace = place.right > place.left && place.bottom > place.top;
    const QelRect& image = hasPlace ? place : canvas;

    const auto across = [&](int32_t column) {
        return (float(column) - float(image.left)) / (float(image.right) - float(image.left));
    };
    const auto up = [&](int32_t row) {
        return 1 - (float(row) - float(image.top)) / (float(image.bottom) - float(image.top));
    };
    float left = across(canvas.left), right = across(canvas.right);
    if (mirrored) std::swap(left, right);
    const float top = up(canvas.top), bottom = up(canvas.bottom);
    const float corners[8] = {left, top, left, bottom, right, bottom, right, top};
    background->setParameter("Corner UVs", corners, 8);
}
