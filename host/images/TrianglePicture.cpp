/*
 * Rasterises flat triangles into a colour and a depth per pixel, then saves the colours as PNG.
 * Triangles may come in any order, since the depth decides what is seen.
 */
#include "host/images/TrianglePicture.h"

#include <algorithm>
#include <cmath>

#include "host/images/PngFile.h"

namespace {

// Twice the area of the triangle, with its sign.
float Cross(const QelVector3& a, const QelVector3& b, float x, float y) {
    return (b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x);
}

} // namespace

// Depths start at minus infinity, so any finite depth covers the background.
TrianglePicture::TrianglePicture(int width, int height)
    : fWidth(width),
      fHeight(height),
      fColors(size_t(width) * height, {0.12f, 0.12f, 0.14f}),
      fDepths(size_t(width) * height, -INFINITY) {}

void TrianglePicture::Draw(const QelVector3& a, const QelVector3& b, const QelVector3& c,
                           const QelVector3& color) {
    // Dividing by the signed area makes the weights positive inside the triangle, whichever way
    // round its corners go.
    const float area = Cross(a, b, c.x, c.y);
    if (area == 0 || !std::isfinite(area)) return;
    const auto [left, right] = std::minmax({a.x, b.x, c.x});
    const auto [top, bottom] = std::minmax({a.y, b.y, c.y});
    // Clamps before the conversion, because turning a float that is out of range into an int is
    // undefined.
    const auto pixel = [](float at, int size) { return int(std::clamp(at, 0.0f, float(size))); };
    for (int y = pixel(top, fHeight); y < pixel(bottom + 1, fHeight); y++) {
        for (int x = pixel(left, fWidth); x < pixel(right + 1, fWidth); x++) {
            const float atA = Cross(b, c, x + 0.5f, y + 0.5f) / area;
            const float atB = Cross(c, a, x + 0.5f, y + 0.5f) / area;
            const float atC = 1 - atA - atB;
            if (atA < 0 || atB < 0 || atC < 0) continue;
            const float depth = atA * a.z + atB * b.z + atC * c.z;
            const size_t index = size_t(y) * fWidth + x;
            // At equal depth the triangle drawn first stays.
            if (depth <= fDepths[index]) continue;
            fDepths[index] = depth;
            fColors[index] = color;
        }
    }
}

void TrianglePicture::Save(const std::string& path) const {
    // Reads the colours as one run of floats, so QelVector3 must be exactly three floats.
    WritePng(path, fWidth, fHeight, 3, &fColors[0].x);
}
