#include "scene/material/QelBumpMapImage.h"

#include <cmath>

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

void QelVec3dCross(const double a[3], const double b[3], double out[3]) {
    const double x = a[1] * b[2] - a[2] * b[1];
    const double y = a[2] * b[0] - a[0] * b[2];
    const double z = a[0] * b[1] - a[1] * b[0];
    out[0] = x, out[1] = y, out[2] = z;
}

double QelVec3dLengthSquared(const double v[3]) { return v[0] * v[0] + v[1] * v[1] + v[2] * v[2]; }

double QelVec3dLength(const double v[3]) { return std::sqrt(QelVec3dLengthSquared(v)); }

void QelUVBumpMapFinish(void* outputBuffer, const void* inputBuffer,
                        QelUVBumpMapProcessingState* state) {
    const char* problem = !outputBuffer  ? "Bad Output Buffer"
                          : !inputBuffer ? "Bad Input Buffer"
                          : !state       ? "Bad QelUVBumpMapProcessingState ptr"
                                         : nullptr;
    if (problem) {
        QEL_ASSERT(false, problem);
        return;
    }
    state->counter = 0;
}
