#include "gl/raster/QelSimpleRasterizer.h"

#include <cstring>

#include "base/QelLog.h"

QelSimpleRasterizer::QelSimpleRasterizer(const QelDrawBuffer& destination) {
    const QelRect& tile = destination.tileRect;
    const int64_t width = int64_t(tile.right) - tile.left, height = int64_t(tile.bottom) - tile.top;
    if (!destination.pixels || width <= 0 || height <= 0) {
        QelLogPrint("Destination Image not set!\n");
        return;
    }
    fPixels = static_cast<uint8_t*>(destination.pixels);
    fBytesPerPixel = destination.bitsPerPixel / 8 * 4;
    fRowBytes = width * fBytesPerPixel;
    fTile = tile;
    fWidth = destination.sceneSize.width;
    fHeight = destination.sceneSize.height;
    std::memset(fPixels, 0, size_t(height * fRowBytes));
}

void QelSimpleRasterizer::Fill(uint32_t color) {
    if (!fPixels || fBytesPerPixel != 4) return;
    const int64_t pixels = (int64_t(fTile.bottom) - fTile.top) * fRowBytes / 4;
    std::fill_n(reinterpret_cast<uint32_t*>(fPixels), pixels, color);
}
