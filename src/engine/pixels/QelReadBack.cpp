#include "engine/pixels/QelReadBack.h"

#include <GL/glew.h>

#include <cmath>
#include <vector>

#include "base/QelLog.h"
#include "engine/pixels/QelFrameTarget.h"
#include "engine/pixels/QelPostProcess.h"
#include "gl/errors/QelGLExceptions.h"
#include "math/shapes/QelRectangle.h"
#include "records/QelDrawBuffer.h"

namespace {

constexpr int kChannels = 4;

void SetRowBytes(QelDrawBuffer& buffer, int channelBytes) {
    const int dense = WidthOf(buffer.tileRect) * kChannels * channelBytes;
    buffer.rowBytes = buffer.rowBytes < 0 ? -dense : dense;
    constexpr uint16_t kBlueGreenRedAlpha[] = {2, 1, 0, 3};
    for (int channel = 0; channel < kChannels; channel++)
        buffer.channelPositions[channel] = kBlueGreenRedAlpha[channel];
}

bool IsSomethingThere(float depth) { return std::fabs(depth - 1) > 1e-6f; }

} // namespace

void QelReadBackColors(QelDrawBuffer& buffer, uint32_t postProcessing) {
    if (!buffer.pixels) return;
    SetRowBytes(buffer, 1);
    const QelTopDownRows upright(buffer);
    const int width = WidthOf(buffer.tileRect), height = HeightOf(buffer.tileRect);
    QelLogPrint("<< GL-READBACK 0 0 %d %d (%d rowbytes) ", width, height, buffer.rowBytes);
    glReadPixels(0, 0, width, height, GL_BGRA, GL_UNSIGNED_BYTE, buffer.pixels);
    QelGLThrowOnError();
    QelLogPrint(" OK >>\n");
    QelPostProcessReadBackBuffer(width, height, buffer.rowBytes, buffer.pixels, postProcessing);
}

void QelReadBackDepth(QelDrawBuffer& buffer) {
    if (!buffer.pixels) return;
    const bool asFloats = buffer.bitsPerPixel == 32;
    SetRowBytes(buffer, asFloats ? sizeof(float) : 1);
    const int width = WidthOf(buffer.tileRect), height = HeightOf(buffer.tileRect);
    std::vector<float> depths(size_t(width) * size_t(height));
    QelLogPrint("<< GL-DEPTH-READBACK 0 0 %d %d (%d rowbytes) ", width, height, buffer.rowBytes);
    glReadPixels(0, 0, width, height, GL_DEPTH_COMPONENT, GL_FLOAT, depths.data());
    QelGLThrowOnError();
    QelLogPrint(" OK >>\n");

    const float* depth = depths.data();
    for (int row = 0; row < height; row++) {
        uint8_t* bytes = buffer.pixels + ptrdiff_t(row) * buffer.rowBytes;
        auto* floats = reinterpret_cast<float*>(bytes);
        for (int i = 0; i < kChannels * width; i += kChannels, depth++) {
            for (int channel = 0; channel < kChannels; channel++) {
                const float value = channel < 3 ? 1 - *depth : IsSomethingThere(*depth) ? 1.0f : 0;
                if (asFloats)
                    floats[i + channel] = value;
                else
                    bytes[i + channel] = uint8_t(value * 255);
            }
        }
    }
}
