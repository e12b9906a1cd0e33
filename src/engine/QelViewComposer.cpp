#include "engine/QelViewComposer.h"

#include <algorithm>
#include <cstdlib>

#include "engine/QelFrameTarget.h"
#include "gl/camera/QelGLCamera.h"
#include "records/QelRenderState.h"

namespace {

constexpr int kAlioscopyViews = 8;
constexpr int kColours = 3, kAlpha = 3;

// An Alioscopy screen sends neighbouring colours in different directions. `colour` counts from red.
int GetAlioscopyView(int x, int y, int colour) {
    const int slant = (3 * x - y + colour) % kAlioscopyViews;
    return kAlioscopyViews - 1 - (slant + kAlioscopyViews) % kAlioscopyViews;
}

// Takes what the screen shows of this view at a place. The screen has no use for transparency.
void TakeColours(uint8_t* to, const uint8_t* from, const uint16_t* positions, int x, int y,
                 int view) {
    for (int colour = 0; colour < kColours; colour++)
        if (GetAlioscopyView(x, y, colour) == view)
            to[positions[colour]] =
                static_cast<uint8_t>(from[positions[colour]] * from[positions[kAlpha]] / 255);
    to[positions[kAlpha]] = 255;
}

void TakeView(QelDrawBuffer& picture, const QelDrawBuffer& layer, bool alioscopy, int view) {
    // Tiles of one image have to fit together.
    const QelRect& tile = picture.tileRect;
    const int firstRow = tile.top - picture.allTileRect.top;
    for (int row = 0; row < tile.bottom - tile.top; row++) {
        uint8_t* to = picture.pixels + ptrdiff_t(row) * picture.rowBytes;
        const uint8_t* from = layer.pixels + ptrdiff_t(row) * layer.rowBytes;
        const int y = firstRow + row;
        if (alioscopy) {
            for (int x = tile.left; x < tile.right; x++, to += 4, from += 4)
                TakeColours(to, from, layer.channelPositions, x, y, view);
        } else if ((y % 2 == 0) == (view == 1)) { // the left eye's rows are the even ones
            std::copy_n(from, layer.rowBytes, to);
        }
    }
}

} // namespace

QelGLCamera QelMakeEyeCamera(const QelGLCamera& camera, int index, int count,
                             const QelRenderSettings& settings) {
    const float fromRight = static_cast<float>(index) / static_cast<float>(count - 1);
    return camera.MakeOffsetViewCamera(1 - 2 * fromRight, settings);
}

bool QelViewComposer::IsNeededFor(const QelRenderSettings& settings) {
    return settings.stereoEnabled && (settings.stereoType == k3DStereoHorizontalInterlaced ||
                                      settings.stereoType == k3DStereoAlioscopy);
}

QelPicturePlace QelViewComposer::Draw(const QelGLCamera& camera, QelDrawBuffer& into) {
    if (!into.pixels) return QelPicturePlace::kNowhere;
    const QelRenderSettings& settings = fState.currentRenderSettings;
    const bool alioscopy = settings.stereoType == k3DStereoAlioscopy;
    fState.renderQuality = kRenderQualityLow;
    into.bitsPerPixel = 8;
    QelPackRows(into);

    QelDrawBuffer layer = into;
    layer.rowBytes = std::abs(into.rowBytes);
    QelGLView view;
    view.count = alioscopy ? kAlioscopyViews : 2;
    for (view.index = 0; view.index < view.count; view.index++) {
        std::vector<uint8_t> pixels(size_t(layer.rowBytes) *
                                    (into.tileRect.bottom - into.tileRect.top));
        layer.pixels = pixels.data();
        const QelGLCamera eye = QelMakeEyeCamera(camera, view.index, view.count, settings);
        view.camera = &eye;
        const QelPicturePlace place = fCameraView.Draw(view, layer);
        if (place != QelPicturePlace::kMemory) return place;
        std::copy_n(layer.channelPositions, 4, into.channelPositions);
        TakeView(into, layer, alioscopy, view.index);
    }
    return QelPicturePlace::kMemory;
}
