// Pictures as PNG files: what the host program shows a person, and what a test leaves behind.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

// `channels` is 1 (grey), 3 (RGB) or 4 (RGBA), 8 bits each. Throws std::runtime_error when the file
// couldn't be written completely.
void WritePng(const std::string& path, int width, int height, int channels, const uint8_t* pixels,
              size_t rowBytes);

// The same for floats from 0 to 1; values outside are clamped, NaN becomes 0.
void WritePng(const std::string& path, int width, int height, int channels, const float* pixels);
