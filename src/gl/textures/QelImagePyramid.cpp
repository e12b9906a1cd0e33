#include "gl/textures/QelImagePyramid.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>
#include <vector>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/context/objects/QelGLUploadGuard.h"
#include "gl/context/objects/QelGLUploads.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLNoObject.h"
#include "gl/textures/QelHostImage.h"
#include "records/QelTextureRequest.h"

namespace {

constexpr int kSlices = 16;
constexpr int kWidth = 72, kHeight = 36; // of the sharpest level
constexpr int kFirstBlurred = 3, kBlurredLevels = 10;

struct Slice {
    Slice(int width, int height)
        : width(width), height(height), pixels(4 * size_t(width) * size_t(height)) {}
    uint8_t* At(int x, int y) { return &pixels[4 * (size_t(y) * size_t(width) + size_t(x))]; }

    int width, height;
    std::vector<uint8_t> pixels;
};

const uint8_t* PixelOf(const QelHostImage& image, int x, int y) {
    return image.Row(std::clamp(y, 0, image.height - 1)) + 4 * std::clamp(x, 0, image.width - 1);
}

// The image in the lower left corner. Around it goes what smoothing reads across its borders, also
// from the other end of the texture.
Slice InCorner(const QelHostImage& image, int width, int height) {
    Slice slice(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const bool inRow = y <= image.height || y == height - 1;
            const bool inColumn = x <= image.width || x == width - 1;
            if (!inRow || !inColumn) continue;
            const int fromX = x == width - 1 && x > image.width ? 0 : x;
            const int fromY = y == height - 1 && y > image.height ? image.height - 1 : y;
            std::memcpy(slice.At(x, y), PixelOf(image, fromX, fromY), 4);
        }
    return slice;
}

// The image over the whole slice. It goes all the way round, so its left and right ends meet.
Slice Stretched(const QelHostImage& image, int width, int height) {
    Slice slice(width, height);
    const auto around = [&](int x) { return (x + image.width) % image.width; };
    for (int y = 0; y < height; ++y) {
        const float sy = (float(y) + 0.5f) * float(image.height) / float(height) - 0.5f;
        const int y0 = int(std::floor(sy));
        const float fy = sy - float(y0);
        for (int x = 0; x < width; ++x) {
            const float sx = (float(x) + 0.5f) * float(image.width) / float(width) - 0.5f;
            const int x0 = int(std::floor(sx));
            const float fx = sx - float(x0);
            const uint8_t* corners[] = {
                PixelOf(image, around(x0), y0), PixelOf(image, around(x0 + 1), y0),
                PixelOf(image, around(x0), y0 + 1), PixelOf(image, around(x0 + 1), y0 + 1)};
            for (int channel = 0; channel < 4; ++channel) {
                const float below =
                    std::lerp(float(corners[0][channel]), float(corners[1][channel]), fx);
                const float above =
                    std::lerp(float(corners[2][channel]), float(corners[3][channel]), fx);
                slice.At(x, y)[channel] = uint8_t(std::lerp(below, above, fy) + 0.5f);
            }
        }
    }
    return slice;
}

class PyramidTexture {
public:
    PyramidTexture(int width, int height) : fWidth(width), fHeight(height) {
        glGenTextures(1, &fTexture);
        fBinding.emplace(GL_TEXTURE_3D, fTexture);
        for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
            glTexParameteri(GL_TEXTURE_3D, filter, GL_LINEAR);
        // What lies beyond the poles isn't the other pole.
        glTexParameteri(GL_TEXTURE_3D, GL_TEXTURE_WRAP_S, GL_REPEAT);
        glTexParameteri(GL_TEXTURE_3D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_3D, GL_TEXTURE_WRAP_R, GL_CLAMP_TO_EDGE);
    }
    ~PyramidTexture() {
        fBinding.reset();
        QelGLDeleteTextures(1, &fTexture);
    }
    PyramidTexture(const PyramidTexture&) = delete;
    PyramidTexture& operator=(const PyramidTexture&) = delete;

    // Transparent black on all levels. Throws ExceptionOGL when the card has no room.
    void Clear() const {
        const std::vector<uint8_t> empty(4 * size_t(fWidth) * size_t(fHeight) * kSlices);
        QelGLTexImage3D(GL_TEXTURE_3D, 0, GL_RGBA8, fWidth, fHeight, kSlices, 0, GL_BGRA,
                        GL_UNSIGNED_BYTE, empty.data());
    }
    void Set(int level, const Slice& slice) const {
        glTexSubImage3D(GL_TEXTURE_3D, 0, 0, 0, level, fWidth, fHeight, 1, GL_BGRA,
                        GL_UNSIGNED_BYTE, slice.pixels.data());
        QelGLErrorCheckpoint();
    }
    uint32_t Release() { return std::exchange(fTexture, kQelGLNoObject); }

private:
    const int fWidth, fHeight;
    uint32_t fTexture = kQelGLNoObject;
    std::optional<QelGLUploadGuard> fBinding;
};

std::optional<QelHostImage> FetchAt(QelTextureRequest* request, int width, int height) {
    request->maxTexWidth = width;
    request->maxTexHeight = height;
    std::optional<QelHostImage> image = QelFetchHostImage(*request);
    QEL_ASSERT(image.has_value(), "The host doesn't deliver a level of the environment");
    return image;
}

} // namespace

uint32_t QelMakeImagePyramid(QelTextureRequest request) {
    request.widthDivisor = request.heightDivisor = 1;
    request.forceFullUpdate = 1;
    std::optional<QelHostImage> image = FetchAt(&request, kWidth, kHeight);
    if (!image) return kQelGLNoObject;
    const int width = image->width, height = image->height;
    QelLogPrint("PYRAMID: Returned Base Image Dimensions %d %d\n", width, height);
    PyramidTexture pyramid(width, height);
    pyramid.Clear();
    pyramid.Set(0, Stretched(*image, width, height));

    // Older programs look here for two blurred copies in their own size.
    for (const int level : {1, 2}) {
        const int part = level == 1 ? 3 : 9;
        image = FetchAt(&request, kWidth / part, kHeight / part);
        if (!image) return kQelGLNoObject;
        if (image->width <= width && image->height <= height)
            pyramid.Set(level, InCorner(*image, width, height));
    }
    for (int blur = 1; blur <= kBlurredLevels; ++blur) {
        image = FetchAt(&request, kWidth / blur, kHeight / blur);
        if (!image) return kQelGLNoObject;
        pyramid.Set(kFirstBlurred + blur - 1, Stretched(*image, width, height));
    }
    return pyramid.Release();
}
