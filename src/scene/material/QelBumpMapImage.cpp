#include "scene/material/QelBumpMapImage.h"

#include "base/QelAssert.h"

float* QelImagePixel(int x, int y, const QelFloatImage& image) {
    return image.pixels + (int64_t(image.width) * y + x) * 4;
}

void QelImageClearColumn(int x, const QelFloatImage& image) {
    for (int y = 0; y < image.height; ++y)
        *QelImagePixel(x, y, image) = 0;
}

void QelImageClearRow(int y, const QelFloatImage& image) {
    for (int x = 0; x < image.width; ++x)
        *QelImagePixel(x, y, image) = 0;
}

void QelUVBumpMapFinish(void* outputBuffer, const void* inputBuffer,
                        QelUVBumpMapProcessingState* state) {
    if (QEL_ASSERT(outputBuffer) && QEL_ASSERT(inputBuffer) && QEL_ASSERT(state))
        state->counter = 0;
}
