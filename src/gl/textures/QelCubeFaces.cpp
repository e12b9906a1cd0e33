#include "gl/textures/QelCubeFaces.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/QelAssert.h"
#include "gl/textures/QelHostImage.h"
#include "math/QelVector.h"

namespace {

// Where a face's middle lies, and the ways of its columns and rows.
struct CubeFace {
    QelVector3 middle, across, down;
};
constexpr CubeFace kFaces[] = {
    {{1, 0, 0}, {0, 0, -1}, {0, -1, 0}}, {{-1, 0, 0}, {0, 0, 1}, {0, -1, 0}},
    {{0, 1, 0}, {1, 0, 0}, {0, 0, 1}},   {{0, -1, 0}, {1, 0, 0}, {0, 0, -1}},
    {{0, 0, 1}, {1, 0, 0}, {0, -1, 0}},  {{0, 0, -1}, {-1, 0, 0}, {0, -1, 0}},
};

} // namespace

QelVector2 QelDirectionToLatLongUV(const QelVector3& direction) {
    constexpr float kPi = std::numbers::pi_v<float>;
    const float u = std::atan2(-direction.x, -direction.z) / (2 * kPi);
    const float v = std::atan2(std::hypot(direction.x, direction.z), direction.y) / kPi;
    return {u < 0 ? u + 1 : u, v};
}

std::vector<uint8_t> QelSphereMapToCubeFace(int face, int size, const QelHostImage& image) {
    const bool isThere = face >= 0 && face < int(std::size(kFaces)) && size > 0;
    if (!QEL_ASSERT(isThere && image.width > 0 && image.height > 0, "There is no such cube face"))
        return {};
    const auto& [middle, across, down] = kFaces[face];
    const auto place = [size](int pixel) { return (2 * float(pixel) + 1) / float(size) - 1; };
    std::vector<uint8_t> pixels;
    pixels.reserve(4 * size_t(size) * size_t(size));
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column) {
            const QelVector2 uv =
                QelDirectionToLatLongUV(middle + across * place(column) + down * place(row));
            const int x = std::min(int(uv.x * float(image.width)), image.width - 1);
            const int y = std::min(int(uv.y * float(image.height)), image.height - 1);
            const uint8_t* from = image.Row(image.height - 1 - y) + 4 * size_t(x);
            pixels.insert(pixels.end(), {from[0], from[1], from[2], 255});
        }
    return pixels;
}
