#include "gl/textures/QelTextureUpload.h"

#include <GL/glew.h>

#include <algorithm>
#include <numeric>
#include <vector>

#include "gl/context/objects/QelGLUploadGuard.h"
#include "gl/context/objects/QelGLUploads.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/textures/QelHostImage.h"
#include "gl/textures/QelTextureLevels.h"

namespace {

void SetFinish(const QelTextureFinish& finish) {
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER,
                    finish.levels ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S,
                    finish.repeatsAcross ? GL_REPEAT : GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T,
                    finish.repeatsUpwards ? GL_REPEAT : GL_CLAMP_TO_EDGE);
}

} // namespace

uint32_t QelUploadTexture(const QelHostImage& image, const QelTextureFinish& finish) {
    uint32_t texture = 0;
    glGenTextures(1, &texture);
    const QelGLUploadGuard upload(GL_TEXTURE_2D, texture, image.rowPixels);
    SetFinish(finish);
    try {
        QelGLTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, image.width, image.height, 0, GL_BGRA,
                        GL_UNSIGNED_BYTE, image.pixels);
        if (finish.levels) finish.levels->Make(texture);
    } catch (const ExceptionOGL&) {
        QelDeleteTexture(&texture);
        throw;
    }
    return texture;
}

void QelUpdateTexture(uint32_t texture, const QelHostImage& part, QelTextureLevels* levels) {
    const QelGLUploadGuard upload(GL_TEXTURE_2D, texture, part.rowPixels);
    glTexSubImage2D(GL_TEXTURE_2D, 0, part.x, part.y, part.width, part.height, GL_BGRA,
                    GL_UNSIGNED_BYTE, part.pixels);
    if (levels) levels->Make(texture);
    QelGLErrorCheckpoint();
}

float QelMeasureMean(uint32_t texture) {
    constexpr int kEnough = 64; // pixels in a row
    const QelGLUploadGuard binding(GL_TEXTURE_2D, texture);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    GLint level = 0, width = 0, height = 0;
    for (;; ++level) {
        glGetTexLevelParameteriv(GL_TEXTURE_2D, level, GL_TEXTURE_WIDTH, &width);
        glGetTexLevelParameteriv(GL_TEXTURE_2D, level, GL_TEXTURE_HEIGHT, &height);
        if (std::max(width, height) <= kEnough) break;
    }
    std::vector<uint8_t> values(size_t(width) * size_t(height));
    if (values.empty()) return 0.5f;
    glGetTexImage(GL_TEXTURE_2D, level, GL_BLUE, GL_UNSIGNED_BYTE, values.data());
    return float(std::accumulate(values.begin(), values.end(), 0.0) /
                 (255.0 * double(values.size())));
}

void QelDeleteTexture(uint32_t* texture) { QelGLDeleteTextures(1, texture); }
