#include "scene/lights/QelHarmonics.h"

#include <array>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <numbers>

#include "base/QelLog.h"
#include "records/QelDrawBuffer.h"
#include "records/QelMapType.h"
#include "scene/textures/QelTextureRequests.h"

namespace {

constexpr int kHarmonics = 9;
constexpr int kColors = 3;
constexpr int kGridWithoutImage = 32;

using Color = std::array<double, 4>; // red, green, blue, alpha
using Coefficients = std::array<std::array<double, kHarmonics>, kColors>;

double ReadChannel(const uint8_t* pixel, int channel, int bits) {
    if (bits == 8) return pixel[channel] / 255.0;
    if (bits == 16) {
        uint16_t value;
        std::memcpy(&value, pixel + 2 * channel, sizeof value);
        return value / 65536.0;
    }
    float value;
    std::memcpy(&value, pixel + 4 * channel, sizeof value);
    return std::isfinite(value) ? value : 0;
}

// Only images of four channels can be read.
bool IsUsable(const QelDrawBuffer& image) {
    const auto [height, width] = image.sceneSize;
    const int bits = image.bitsPerPixel;
    if (!image.pixels || width < 1 || height < 1) return false;
    const bool knownBits = bits == 8 || bits == 16 || bits == 32;
    const int64_t channels =
        knownBits ? std::abs(int64_t(image.rowBytes)) / (int64_t(bits / 8) * width) : 0;
    for (const uint16_t position : image.channelPositions)
        if (position > 3) return false;
    if (channels == 4) return true;
    QelLogPrint("ERROR: Spherical Harmonics Texture Buffer is BAD! NumChannels is %d.\n",
                int(channels));
    QelLogPrint("ERROR: Spherical Harmonics will now NOT use any texture data.\n");
    return false;
}

Color ReadPixel(const QelDrawBuffer& image, int x, int y) {
    const int bits = image.bitsPerPixel;
    const uint8_t* pixel =
        image.pixels + std::abs(int64_t(image.rowBytes)) * y + int64_t(bits / 2) * x;
    Color color;
    for (size_t channel = 0; channel < 4; ++channel)
        color[channel] = ReadChannel(pixel, image.channelPositions[channel], bits);
    return color;
}

std::array<double, kHarmonics> HarmonicsAt(double x, double y, double z) {
    return {0.282095,
            0.488603 * y,
            0.488603 * z,
            0.488603 * x,
            1.092548 * x * y,
            1.092548 * y * z,
            0.315392 * (3 * z * z - 1),
            1.092548 * x * z,
            0.546274 * (x * x - y * y)};
}

QelMatrix ToMatrix(const std::array<double, kHarmonics>& l) {
    constexpr double c1 = 0.429043, c2 = 0.511664, c3 = 0.743125, c4 = 0.886227, c5 = 0.247708;
    const double rows[4][4] = {
        {c1 * l[8], c1 * l[4], c1 * l[7], c2 * l[3]},
        {c1 * l[4], -c1 * l[8], c1 * l[5], c2 * l[1]},
        {c1 * l[7], c1 * l[5], c3 * l[6], c2 * l[2]},
        {c2 * l[3], c2 * l[1], c2 * l[2], c4 * l[0] - c5 * l[6]},
    };
    QelMatrix matrix;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            matrix.m[4 * column + row] = float(rows[row][column]);
    return matrix;
}

} // namespace

QelHarmonics QelComputeHarmonics(const QelDrawBuffer* image, const QelVector3& color) {
    if (image && !IsUsable(*image)) image = nullptr;
    const int width = image ? image->sceneSize.width : kGridWithoutImage;
    const int height = image ? image->sceneSize.height : kGridWithoutImage;
    const double behind[kColors] = {color.x, color.y, color.z};
    QelLogPrint("Computing spherical harmonics of a %d by %d array...\n", width, height);

    Coefficients sums = {};
    for (int row = 0; row < height; ++row) {
        const double down = std::numbers::pi * (row + 0.5) / height;
        // The solid angle of a pixel over pi, so that a white surface is as bright as white
        // surroundings.
        const double weight = std::sin(down) * 2 * std::numbers::pi / (double(width) * height);
        for (int column = 0; column < width; ++column) {
            const double around = 2 * std::numbers::pi * (column + 0.5) / width;
            const auto harmonics = HarmonicsAt(-std::sin(around) * std::sin(down), std::cos(down),
                                               -std::cos(around) * std::sin(down));
            const Color seen = image ? ReadPixel(*image, column, row) : Color{0, 0, 0, 0};
            const double alpha = std::fmin(std::fmax(seen[3], 0), 1);
            for (size_t c = 0; c < kColors; ++c) {
                const double light = (1 - alpha) * behind[c] + alpha * seen[c];
                for (size_t i = 0; i < kHarmonics; ++i)
                    sums[c][i] += light * weight * harmonics[i];
            }
        }
    }
    return {ToMatrix(sums[0]), ToMatrix(sums[1]), ToMatrix(sums[2])};
}

QelHarmonics QelFetchHarmonics(const QelTextureKey& image, const QelRenderState& state,
                               const QelVector3& color) {
    // Ambient light needs few pixels, but their full range.
    constexpr int kWidth = 128, kHeight = 64;
    QelTextureRequest request = QelBuildTextureRequest(image, &state, 32, 0);
    request.mapSlot = QelImageBasedLightingMap;
    request.fExactBitDepth = 0;
    request.maxTexWidth = kWidth;
    request.maxTexHeight = kHeight;
    request.forceFullUpdate = 1;
    const std::optional<QelTextureResponse> response = QelCallGetTexture(request);
    return QelComputeHarmonics(response ? &response->textureBuffer : nullptr, color);
}
