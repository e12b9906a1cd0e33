/*
 * Keeps images under small numbers and hands their pixels to the engine through two callbacks, one
 * for the size and one for the pixels. The engine names the size it wants; Find makes that size
 * once and keeps it for later requests. The pixels are then copied in the layout that the buffer
 * asks for: bytes or floats, any channel order, either row order.
 */
#include "host/images/TextureShelf.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "records/QelTextureKey.h"

namespace {

constexpr int16_t kNotThere = -1;

// Writes the rectangle of the image into memory whose rows are `rowBytes` apart; when that is
// negative, the lowest row comes first. Bytes stay as they are; floats run from 0 to 1.
template <class Channel>
void CopyPixels(const Image& image, const QelRect& area, const uint16_t positions[4],
                uint8_t* memory, int rowBytes) {
    for (int y = area.top; y < area.bottom; y++) {
        // `memory` is the lowest address in both cases. With four rows and -64 bytes per row, the
        // top row goes to offset 192 and the bottom row to 0.
        const int row = rowBytes < 0 ? area.bottom - 1 - y : y - area.top;
        auto* pixel = reinterpret_cast<Channel*>(memory + ptrdiff_t(row) * std::abs(rowBytes));
        for (int x = area.left; x < area.right; x++, pixel += 4)
            for (int channel = 0; channel < 4; channel++) {
                const uint8_t value = image.pixels[size_t(y) * image.width + x][channel];
                if constexpr (std::is_same_v<Channel, float>)
                    pixel[positions[channel]] = float(value) / 255;
                else
                    pixel[positions[channel]] = value;
            }
    }
}

} // namespace

int TextureShelf::Add(const std::string& path) {
    std::optional<Image> image = LoadImageFile(path);
    return image ? Add(std::move(*image)) : -1;
}

// The id is the position in the deque, so textures must not be removed or reordered. Adding takes
// no lock; it belongs before the engine starts asking.
int TextureShelf::Add(Image image) {
    fTextures.push_back({std::move(image), {}});
    return int(fTextures.size()) - 1;
}

void TextureShelf::Serve(QelRenderState* state) {
    // The state keeps a bare pointer to the shelf, so the shelf must outlive its use.
    state->appData = this;
    state->getTextureSizeFunction = GetSize;
    state->getTextureFunction = GetPixels;
}

QelVector3 TextureShelf::MeanColor(int id) {
    // Scaling to a single pixel averages the whole image, and the result is kept like any other
    // size.
    const Image* pixel = Find(id, {1, 1});
    if (!pixel) return {1, 1, 1};
    const auto& [red, green, blue, alpha] = pixel->pixels.front();
    return {float(red) / 255, float(green) / 255, float(blue) / 255};
}

const Image* TextureShelf::Find(int id, const QelImageSize& size) {
    if (id < 0 || size_t(id) >= fTextures.size() || size.width < 1 || size.height < 1)
        return nullptr;
    Texture& texture = fTextures[id];
    // The original doesn't change after it is added, so it is returned without the lock.
    if (size.width == texture.image.width && size.height == texture.image.height)
        return &texture.image;
    // Held during the scaling too, so that two threads asking for the same size don't both make
    // it. The pointer stays good after the unlock, since a map doesn't move its entries.
    const std::lock_guard lock(fLock);
    if (const auto found = texture.resized.find({size.width, size.height});
        found != texture.resized.end())
        return &found->second;
    // The means of a smaller image are the same where its size is a whole number of times as large.
    const Image* from = &texture.image;
    // Takes the narrowest image that fits. With 1024 and 512 at hand, a request for 256 starts
    // from 512, which leaves fewer pixels to read.
    for (const auto& [itsSize, image] : texture.resized)
        if (image.width < from->width && image.width % size.width == 0 &&
            image.height % size.height == 0)
            from = &image;
    Image resized = from->Resized(size.width, size.height);
    return &(texture.resized[{size.width, size.height}] = std::move(resized));
}

int16_t TextureShelf::GetSize(const QelTextureKey* key, QelDrawBuffer* buffer, void* shelf) {
    const std::deque<Texture>& textures = static_cast<TextureShelf*>(shelf)->fTextures;
    const int id = key->fQuillmereID;
    if (id < 0 || size_t(id) >= textures.size()) return kNotThere;
    buffer->sceneSize = {textures[id].image.height, textures[id].image.width};
    buffer->bitsPerPixel = 8;
    buffer->rowBytes = textures[id].image.width * 4;
    return 0;
}

int16_t TextureShelf::GetPixels(const QelTextureKey* key, QelDrawBuffer* buffer, void* shelf) {
    const Image* image =
        static_cast<TextureShelf*>(shelf)->Find(key->fQuillmereID, buffer->sceneSize);
    if (!image) return kNotThere;

    QelRect& area = buffer->tileRect;
    // An empty rectangle asks for the whole image: it is made as large as possible and cut to the
    // image below.
    if (area.right <= area.left || area.bottom <= area.top) area = {0, 0, INT32_MAX, INT32_MAX};
    area = {std::max(area.top, 0), std::max(area.left, 0), std::min(area.bottom, image->height),
            std::min(area.right, image->width)};
    // Empty after the cut means that the tile lies outside the image.
    if (area.right <= area.left || area.bottom <= area.top) return kNotThere;

    const bool floats = buffer->bitsPerPixel == 32;
    if (!buffer->engineBuffer) {
        // What one thread gets stays until it asks again.
        thread_local std::vector<float> answer;
        const int rowBytes = (area.right - area.left) * (floats ? 16 : 4);
        // A vector of floats is aligned for both kinds of pixels. Bytes fit without remainder,
        // since four of them take up one float.
        answer.resize(size_t(rowBytes) * (area.bottom - area.top) / sizeof(float));
        buffer->pixels = reinterpret_cast<uint8_t*>(answer.data());
        // Keeps the sign, and with it the row order that was asked for.
        buffer->rowBytes = buffer->rowBytes < 0 ? -rowBytes : rowBytes;
    }
    const auto copy = floats ? CopyPixels<float> : CopyPixels<uint8_t>;
    copy(*image, area, buffer->channelPositions, buffer->pixels, buffer->rowBytes);
    return 0;
}
