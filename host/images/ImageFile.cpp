/*
 * Reads PNG and JPEG files into RGBA pixels and scales such images. A file is tried as PNG first
 * and then as JPEG, so its content decides and not its name; both readers ask their library to
 * convert to one layout. Scaling works out which old pixels each new column and row covers, then
 * applies the columns and the rows in two passes. Between the passes the sums stay floats, so
 * rounding happens only once.
 */
#include "host/images/ImageFile.h"

#include <jpeglib.h>
#include <png.h>

#include <algorithm>
#include <cmath>
#include <csetjmp>
#include <cstdio>
#include <memory>

namespace {

std::optional<Image> LoadPng(const std::string& path) {
    png_image file{};
    // libpng refuses the structure unless the version is set before the first call.
    file.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_file(&file, path.c_str())) return std::nullopt;
    // Set between the two calls: the first fills in the file's own format, and the second converts
    // to the one found here, whatever the file holds.
    file.format = PNG_FORMAT_RGBA;
    Image image{int(file.width), int(file.height), {}};
    image.pixels.resize(size_t(image.width) * image.height);
    // A row stride of 0 means rows without gaps, which fits the vector of four-byte arrays. libpng
    // releases its own data here on failure too, so neither return needs a cleanup.
    if (!png_image_finish_read(&file, nullptr, image.pixels.data(), 0, nullptr))
        return std::nullopt;
    return image;
}

// The library ends the program on an error unless one jumps out of it.
struct JpegErrors : jpeg_error_mgr {
    std::jmp_buf escape;
};

// `image` and `row` belong to the caller, so that the jump passes no destructor.
bool ReadJpeg(std::FILE* file, Image* image, std::vector<uint8_t>* row) {
    jpeg_decompress_struct reader;
    JpegErrors errors;
    // Fills in all the default handlers, so it has to come before the two that are replaced below.
    reader.err = jpeg_std_error(&errors);
    errors.error_exit = [](j_common_ptr info) {
        std::longjmp(static_cast<JpegErrors*>(info->err)->escape, 1);
    };
    errors.output_message = [](j_common_ptr) {};
    // Returns 0 when first called and 1 when error_exit jumps back here. It has to stand before
    // the calls that can fail, or the jump would have no valid target.
    if (setjmp(errors.escape)) {
        jpeg_destroy_decompress(&reader);
        return false;
    }
    jpeg_create_decompress(&reader);
    jpeg_stdio_src(&reader, file);
    jpeg_read_header(&reader, TRUE);
    // Reading the header chooses a default colour space, and starting the decompression fixes it,
    // so the choice belongs between them. Grey files then give three bytes per pixel as well.
    reader.out_color_space = JCS_RGB;
    jpeg_start_decompress(&reader);
    image->width = int(reader.output_width);
    image->height = int(reader.output_height);
    row->resize(size_t(image->width) * 3);
    while (reader.output_scanline < reader.output_height) {
        uint8_t* line = row->data();
        jpeg_read_scanlines(&reader, &line, 1);
        for (int x = 0; x < image->width; x++)
            image->pixels.push_back({line[3 * x], line[3 * x + 1], line[3 * x + 2], 255});
    }
    jpeg_finish_decompress(&reader);
    jpeg_destroy_decompress(&reader);
    return true;
}

// On failure the image may hold some rows already; it is dropped with them. The unique_ptr doesn't
// call fclose when the file couldn't be opened.
std::optional<Image> LoadJpeg(const std::string& path) {
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "rb"),
                                                               std::fclose);
    Image image;
    std::vector<uint8_t> row;
    if (!file || !ReadJpeg(file.get(), &image, &row)) return std::nullopt;
    return image;
}

// Which pixels of the original row or column a new pixel covers, and the share of each.
struct Cover {
    int first;
    std::vector<float> shares; // add up to 1
};

// Shrinking 5 pixels to 2 gives a scale of 2.5, so the first new pixel spans 0 to 2.5 and has the
// shares 0.4, 0.4 and 0.2. Enlarging 2 to 4 keeps a span one old pixel wide: the second new pixel
// spans 0.25 to 1.25, with the shares 0.75 and 0.25. At the borders the span is cut off, and
// dividing by what is left keeps the sum at 1.
std::vector<Cover> CoverPixels(int from, int to) {
    std::vector<Cover> covers;
    const float scale = float(from) / float(to);
    const float reach = std::max(scale, 1.0f) / 2; // a larger image mixes two neighbours
    for (int i = 0; i < to; i++) {
        const float middle = (float(i) + 0.5f) * scale;
        const float begin = std::max(middle - reach, 0.0f);
        const float end = std::min(middle + reach, float(from));
        Cover cover{int(begin), {}};
        for (int j = cover.first; float(j) < end && j < from; j++)
            cover.shares.push_back((std::min(end, float(j + 1)) - std::max(begin, float(j))) /
                                   (end - begin));
        covers.push_back(std::move(cover));
    }
    return covers;
}

} // namespace

std::optional<Image> LoadImageFile(const std::string& path) {
    std::optional<Image> image = LoadPng(path);
    return image ? image : LoadJpeg(path);
}

// All four channels are averaged alike. Colour isn't weighted by alpha, so the colours of
// transparent pixels count too.
Image Image::Resized(int newWidth, int newHeight) const {
    using Sum = std::array<float, 4>;
    const std::vector<Cover> columns = CoverPixels(width, newWidth);
    const std::vector<Cover> rows = CoverPixels(height, newHeight);

    std::vector<Sum> narrow; // the new width in the old height
    for (int y = 0; y < height; y++)
        for (const Cover& column : columns) {
            Sum sum{};
            for (size_t i = 0; i < column.shares.size(); i++)
                for (int channel = 0; channel < 4; channel++)
                    sum[channel] +=
                        column.shares[i] * pixels[size_t(y) * width + column.first + i][channel];
            narrow.push_back(sum);
        }

    Image resized{newWidth, newHeight, {}};
    for (const Cover& row : rows)
        for (int x = 0; x < newWidth; x++) {
            Sum sum{};
            for (size_t i = 0; i < row.shares.size(); i++)
                for (int channel = 0; channel < 4; channel++)
                    sum[channel] +=
                        row.shares[i] * narrow[size_t(row.first + i) * newWidth + x][channel];
            std::array<uint8_t, 4>& pixel = resized.pixels.emplace_back();
            // Adding 0.5 before the cut rounds to the nearest value. The shares add up to 1, so a
            // sum doesn't get past 255 far enough to overflow the byte.
            std::transform(sum.begin(), sum.end(), pixel.begin(),
                           [](float value) { return uint8_t(value + 0.5f); });
        }
    return resized;
}
