#include "gl/textures/QelMadeTextures.h"

#include <GL/glew.h>

#include <algorithm>
#include <memory>
#include <random>
#include <vector>

#include "base/QelMemory.h"
#include "gl/context/objects/QelGLUploadGuard.h"
#include "gl/context/objects/QelGLUploads.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/textures/QelHostImage.h"
#include "gl/textures/QelTextureUpload.h"
#include "math/QelImprovedNoise.h"
#include "platform/gl/QelHostCall.h"

namespace {

// A square of bytes for blue, green, red and alpha.
uint32_t UploadSquare(const std::vector<uint32_t>& pixels, int size) {
    QelHostImage image;
    image.pixels = reinterpret_cast<const uint8_t*>(pixels.data());
    image.width = image.height = image.rowPixels = size;
    return QelUploadTexture(image);
}

uint32_t MakeVolumeNoise() {
    constexpr int kSize = 16;
    constexpr double kStep = 10.0 / 11; // at whole numbers there is no noise
    std::vector<uint8_t> values;
    for (int z = 0; z < kSize; ++z)
        for (int y = 0; y < kSize; ++y)
            for (int x = 0; x < kSize; ++x) {
                const double noise = QelImprovedNoise(QelNoisePermutation::published(), x * kStep,
                                                      y * kStep, z * kStep);
                values.insert(values.end(), 4, uint8_t(std::clamp(noise * 255, 0.0, 255.0)));
            }

    uint32_t texture = 0;
    glGenTextures(1, &texture);
    const QelGLUploadGuard upload(GL_TEXTURE_3D, texture);
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(GL_TEXTURE_3D, filter, GL_LINEAR);
    try {
        QelGLTexImage3D(GL_TEXTURE_3D, 0, GL_RGBA8, kSize, kSize, kSize, 0, GL_RGBA,
                        GL_UNSIGNED_BYTE, values.data());
    } catch (const ExceptionOGL&) {
        QelDeleteTexture(&texture);
        throw;
    }
    return texture;
}

uint32_t MakeShadowNoise() {
    constexpr int kSize = 256;
    std::minstd_rand random; // the same in every run, so that pictures can be compared
    std::vector<uint32_t> pixels(size_t{kSize} * kSize);
    for (uint32_t& pixel : pixels)
        pixel = 0xFF000000 | 0x010101 * uint32_t(random() >> 8 & 0xFF);
    return UploadSquare(pixels, kSize);
}

uint32_t LoadSketchPen(QelShaderProviderCallback provider) {
    const auto answer = std::make_unique<QelDrawBuffer>();
    if (!provider ||
        QelCallHost(provider, "SketchPen.png", answer.get(), sizeof(QelDrawBuffer)) != 0)
        return kQelGLNoObject;
    const QelMemoryPtr<uint8_t> pixels(answer->pixels);
    // Its first row in memory goes to the bottom.
    answer->rowBytes = -std::abs(answer->rowBytes);
    const std::optional<QelHostImage> image = QelReadHostImage(*answer);
    return image ? QelUploadTexture(*image) : kQelGLNoObject;
}

// Four rows of four tones. The darkest ones stand in the last row.
uint32_t MakeToneChart() {
    constexpr int kSize = 256, kTone = 64;
    std::vector<uint32_t> pixels;
    for (int y = 0; y < kSize; ++y)
        for (int x = 0; x < kSize; ++x) {
            const auto level = uint32_t(4 * (3 - y / kTone) + x / kTone);
            pixels.push_back(0xFF000000 | 0x111111 * level);
        }
    return UploadSquare(pixels, kSize);
}

} // namespace

uint32_t QelMadeTextures::VolumeNoise() {
    if (fVolumeNoise == kQelGLNoObject) fVolumeNoise = MakeVolumeNoise();
    return fVolumeNoise;
}

uint32_t QelMadeTextures::ShadowNoise() {
    if (fShadowNoise == kQelGLNoObject) fShadowNoise = MakeShadowNoise();
    return fShadowNoise;
}

uint32_t QelMadeTextures::SketchPen(QelShaderProviderCallback provider) {
    if (fSketchPen == kQelGLNoObject) fSketchPen = LoadSketchPen(provider);
    if (fSketchPen == kQelGLNoObject) fSketchPen = MakeToneChart();
    return fSketchPen;
}

void QelMadeTextures::Release() {
    for (uint32_t* texture : {&fVolumeNoise, &fShadowNoise, &fSketchPen})
        QelDeleteTexture(texture);
}
