// Images as the host keeps them.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

struct Image {
    int width = 0;
    int height = 0;
    std::vector<std::array<uint8_t, 4>> pixels; // red, green, blue, alpha; the top row first

    // The same image in another size. Each pixel is the mean of those that it covers.
    Image Resized(int newWidth, int newHeight) const;
};

// A PNG or JPEG file, whatever its name says. Nothing when it can't be read.
std::optional<Image> LoadImageFile(const std::string& path);
