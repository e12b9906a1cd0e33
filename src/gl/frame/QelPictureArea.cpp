#include "gl/frame/QelPictureArea.h"

#include <cmath>

#include "gl/camera/QelGLCamera.h"
#include "records/QelRenderState.h"

namespace {

QelPixelArea AreaOf(const QelRect& rect) {
    return {float(rect.left), float(rect.top), float(rect.right), float(rect.bottom)};
}

} // namespace

QelPixelArea QelTileArea(const QelGLCamera& camera) {
    const float4 tile = camera.GetTileFractions();
    const QelImageSize layer = camera.GetBase3DLayerSize();
    const float width = float(layer.width), height = float(layer.height);
    return {tile.x * width, (1 - tile.w) * height, tile.z * width, (1 - tile.y) * height};
}

QelPixelArea QelPictureArea(const QelRenderState& state, const QelGLCamera& camera) {
    const QelRect& place = state.backgroundRect;
    if (place.right <= place.left || place.bottom <= place.top) return AreaOf(camera.GetViewRect());
    // Views side by side are narrower than the layer, but as high.
    QelPixelArea picture = AreaOf(place);
    picture.left = std::round(picture.left * camera.GetLayerScale());
    picture.right = std::round(picture.right * camera.GetLayerScale());
    return picture;
}
