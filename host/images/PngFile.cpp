/*
 * Writes pixels from memory to a PNG file with libpng's simplified interface. Floats are first
 * turned into bytes and then take the same way.
 */
#include "host/images/PngFile.h"

#include <png.h>

#include <stdexcept>
#include <vector>

void WritePng(const std::string& path, int width, int height, int channels, const uint8_t* pixels,
              size_t rowBytes) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(width);
    image.height = static_cast<png_uint_32>(height);
    // Any count other than 1 or 3 is taken as RGBA.
    image.format = channels == 1   ? PNG_FORMAT_GRAY
                   : channels == 3 ? PNG_FORMAT_RGB
                                   : PNG_FORMAT_RGBA;
    if (!png_image_write_to_file(&image, path.c_str(), 0, pixels, static_cast<int>(rowBytes),
                                 nullptr))
        throw std::runtime_error("Could not write " + path);
}

void WritePng(const std::string& path, int width, int height, int channels, const float* pixels) {
    const size_t count = size_t(width) * height * channels;
    std::vector<uint8_t> bytes(count);
    for (size_t i = 0; i < count; i++) {
        // The order of the comparisons matters: NaN fails the first one and so becomes 0.
        const float value = pixels[i] > 0 ? (pixels[i] < 1 ? pixels[i] : 1.0f) : 0.0f;
        // Rounds to the nearest: 0.5 gives 127.5 + 0.5 = 128.
        bytes[i] = static_cast<uint8_t>(value * 255 + 0.5f);
    }
    WritePng(path, width, height, channels, bytes.data(), size_t(width) * channels);
}
