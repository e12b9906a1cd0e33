#include "host/images/PngFile.h"

#include <png.h>

#include <vector>

bool WritePng(const std::string& path, int width, int height, int channels, const uint8_t* pixels,
              size_t rowBytes) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(width);
    image.height = static_cast<png_uint_32>(height);
    image.format = channels == 1   ? PNG_FORMAT_GRAY
                   : channels == 3 ? PNG_FORMAT_RGB
                                   : PNG_FORMAT_RGBA;
    return png_image_write_to_file(&image, path.c_str(), 0, pixels, static_cast<int>(rowBytes),
                                   nullptr) != 0;
}

bool WritePng(const std::string& path, int width, int height, int channels, const float* pixels) {
    const size_t count = size_t(width) * height * channels;
    std::vector<uint8_t> bytes(count);
    for (size_t i = 0; i < count; i++) {
        const float value = pixels[i] > 0 ? (pixels[i] < 1 ? pixels[i] : 1.0f) : 0.0f;
        bytes[i] = static_cast<uint8_t>(value * 255 + 0.5f);
    }
    return WritePng(path, width, height, channels, bytes.data(), size_t(width) * channels);
}
