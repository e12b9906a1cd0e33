/*
 * Renders the picture at twice its width and height and shrinks it, which smooths the edges. The
 * draw buffer in the shared record is pointed at a temporary tile for each render, and each tile
 * is averaged into the real picture before the next one starts. Pictures that can't be averaged
 * are rendered directly.
 */
#include "host/editor/SmoothPicture.h"

#include <algorithm>
#include <vector>

#include "host/editor/Editor.h"
#include "records/QelPluginSelector.h"

namespace {

constexpr int kScale = 2, kChannels = 4, kAlpha = 3;

// Pixels that are numbers or belong to different views can't be mixed, and drawn styles smooth
// their lines themselves.
bool CanBeShrunk(const QelRenderState& state) {
    constexpr uint64_t kAsTheyAre =
        k3DStyleFaceIDs | k3DStyleDepth | k3DStyleCartoon | k3DStyleSketched;
    const QelRenderSettings& settings = state.currentRenderSettings;
    // Red-blue and side-by-side pictures keep the two views in separate channels or halves, so
    // averaging neighbours doesn't mix them.
    const bool interlaced = settings.stereoEnabled && settings.stereoType != k3DStereoRedBlue &&
                            settings.stereoType != k3DStereoSideBySideParallel;
    return settings.projection == QEL_PROJECT_SCREEN && !interlaced &&
           !(settings.face_style & kAsTheyAre);
}

int WidthOf(const QelRect& rect) { return rect.right - rect.left; }

// Each pixel becomes the mean of a square, weighted by opacity.
void Shrink(const QelDrawBuffer& from, const QelDrawBuffer& to) {
    const auto& tile = from.tileRect;
    // Counts in pixels of the small picture. The tile's edges must be multiples of kScale, or a
    // square would reach over into another tile.
    for (int y = tile.top / kScale; y < tile.bottom / kScale; ++y)
        for (int x = tile.left / kScale; x < tile.right / kScale; ++x) {
            int color[kAlpha] = {}, alpha = 0;
            for (int i = 0; i < kScale * kScale; ++i) {
                const int row = y * kScale + i / kScale - tile.top;
                const int column = x * kScale + i % kScale - tile.left;
                const uint8_t* pixel =
                    from.pixels + ptrdiff_t(row) * from.rowBytes + ptrdiff_t(column) * kChannels;
                // A clear pixel has no say in the colour: one opaque pixel of 200 beside three
                // clear ones gives 200 at alpha 63, not a darkened 50.
                const int share = pixel[from.channelPositions[kAlpha]];
                for (int channel = 0; channel < kAlpha; ++channel)
                    color[channel] += pixel[from.channelPositions[channel]] * share;
                alpha += share;
            }
            uint8_t* pixel = to.pixels + ptrdiff_t(y) * to.rowBytes + ptrdiff_t(x) * kChannels;
            for (int channel = 0; channel < kAlpha; ++channel)
                pixel[to.channelPositions[channel]] =
                    uint8_t(alpha ? (color[channel] + alpha / 2) / alpha : 0);
            pixel[to.channelPositions[kAlpha]] = uint8_t(alpha / (kScale * kScale));
        }
}

} // namespace

void DrawSmoothPicture(Editor& editor) {
    constexpr int kLargestTile = 2048;
    QelRenderState& state = editor.Record().renderState;
    if (!CanBeShrunk(state)) return editor.Ask(kSelectorRender);

    QelDrawBuffer& buffer = editor.Record().drawBuffer;
    // A copy of the real description: Shrink writes through it, and it goes back into the record
    // at the end.
    const QelDrawBuffer picture = buffer;
    const uint32_t quality = state.currentRenderSettings.qualityFactor;
    state.currentRenderSettings.qualityFactor = kScale; // lines and points grow with the picture
    const int width = kScale * picture.sceneSize.width, height = kScale * picture.sceneSize.height;
    buffer.sceneSize = {height, width};
    buffer.allTileRect = {0, 0, height, width};
    std::vector<uint8_t> pixels;
    for (int top = 0; top < height; top += kLargestTile)
        for (int left = 0; left < width; left += kLargestTile) {
            buffer.tileRect = {top, left, std::min(top + kLargestTile, height),
                               std::min(left + kLargestTile, width)};
            buffer.rowBytes = kChannels * WidthOf(buffer.tileRect);
            // Cleared for every tile, so nothing of the last one shows through. At most 2048 x
            // 2048 pixels are held, however large the picture.
            pixels.assign(size_t(buffer.rowBytes) * size_t(buffer.tileRect.bottom - top), 0);
            buffer.pixels = pixels.data();
            editor.Ask(kSelectorRender);
            Shrink(buffer, picture);
        }
    buffer = picture;
    state.currentRenderSettings.qualityFactor = quality;
}
