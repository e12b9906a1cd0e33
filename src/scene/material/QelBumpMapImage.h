// Helpers for images with four floats per pixel, the format for editing bump maps.
// For clients; nothing in the library calls it.
#pragma once

#include <cstdint>

struct QelFloatImage {
    float* pixels; // four floats each, row after row
    int32_t height;
    int32_t width;
};

struct QelUVBumpMapProcessingState {
    int32_t counter;
};

float* QelImagePixel(int x, int y, const QelFloatImage& image);

// Set the first channel to 0.
void QelImageClearColumn(int x, const QelFloatImage& image);
void QelImageClearRow(int y, const QelFloatImage& image);

// Finishes a bump map and resets `state` for the next one.
void QelUVBumpMapFinish(void* outputBuffer, const void* inputBuffer,
                        QelUVBumpMapProcessingState* state);
