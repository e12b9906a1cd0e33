// Pixels from the host, checked and converted for the graphics card: rows from the bottom up, and
// for each pixel a byte of blue, green, red and alpha.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "records/QelDrawBuffer.h"

struct QelTextureRequest;

struct QelHostImage {
    const uint8_t* pixels = nullptr; // in the host's memory until the next request, or in `copy`
    int width = 0;
    int height = 0;
    int rowPixels = 0; // from one row to the next

    // Where they lie in the whole image, from its lower left corner.
    int x = 0;
    int y = 0;
    QelImageSize wholeSize = {};

    std::unique_ptr<uint8_t[]> copy;

    bool IsPart() const { return width != wholeSize.width || height != wholeSize.height; }
    const uint8_t* Row(int row) const { return pixels + 4 * size_t(rowPixels) * size_t(row); }
};

// Grey images, and those without alpha, get the missing channels. None when the buffer doesn't
// match its description.
std::optional<QelHostImage> QelReadHostImage(const QelDrawBuffer& buffer);

// Makes the image independent of the host's memory, for what is drawn without textures on the card.
// Its rows follow each other without gaps.
void QelPreservePixels(QelHostImage* image);

// Nothing when the host can't deliver.
std::optional<QelHostImage> QelFetchHostImage(const QelTextureRequest& request);
