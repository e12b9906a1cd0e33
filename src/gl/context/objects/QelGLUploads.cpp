#include "gl/context/objects/QelGLUploads.h"

#include <GL/glew.h>

#include <algorithm>
#include <vector>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "base/QelPaths.h"
#include "gl/context/objects/QelGLObject.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/errors/QelGLMemoryLog.h"
#include "gl/errors/QelGLNoObject.h"
#include "records/engine/QelMarkerFiles.h"

namespace {

struct StoredBits {
    int red, green, blue, alpha, luminance, format;
};

int LevelValue(GLenum target, GLenum name) {
    GLint value = 0;
    glGetTexLevelParameteriv(target, 0, name, &value);
    return value;
}

StoredBits ReadStoredBits(GLenum target) {
    return {LevelValue(target, GL_TEXTURE_RED_SIZE),
            LevelValue(target, GL_TEXTURE_GREEN_SIZE),
            LevelValue(target, GL_TEXTURE_BLUE_SIZE),
            LevelValue(target, GL_TEXTURE_ALPHA_SIZE),
            LevelValue(target, GL_TEXTURE_LUMINANCE_SIZE),
            LevelValue(target, GL_TEXTURE_INTERNAL_FORMAT)};
}

// Queries the driver only if the log is on.
void LogBoundTexture(const char* label, GLenum target) {
    if (QelLogPrint == QelLogNoOp) return;
    const StoredBits bits = ReadStoredBits(target);
    QelLogPrint("+%s load: RGBAbits: %d %d %d %d, Luminance bits: %d, OpenGL Format 0x%x\n", label,
                bits.red, bits.green, bits.blue, bits.alpha, bits.luminance, bits.format);
}

void ThrowOnUploadError(const char* logFormat) {
    const GLenum error = glGetError();
    if (error == GL_NO_ERROR) return;
    const char* text = QelGLErrorText(error);
    QelLogPrint("%s ERROR %s!\n", logFormat, text);
    if (error == GL_OUT_OF_MEMORY) QelLogVRAMInfo();
    throw ExceptionOGL(text, error);
}

// An image that is cut off at the right keeps its row length in memory.
class RowLengthGuard {
public:
    explicit RowLengthGuard(int pixels) {
        glGetIntegerv(GL_UNPACK_ROW_LENGTH, &fBefore);
        if (fBefore == 0) glPixelStorei(GL_UNPACK_ROW_LENGTH, pixels);
    }
    ~RowLengthGuard() { glPixelStorei(GL_UNPACK_ROW_LENGTH, fBefore); }
    RowLengthGuard(const RowLengthGuard&) = delete;
    RowLengthGuard& operator=(const RowLengthGuard&) = delete;

private:
    GLint fBefore = 0;
};

} // namespace

void QelGLBindTexture(uint32_t target, uint32_t texture) {
    QEL_ASSERT(texture != kQelGLNoObject, "A texture that was never made can't be bound");
    glBindTexture(target, texture == kQelGLNoObject ? 0 : texture);
    QelGLAssertNoError();
}

void QelGLTexImage2D(uint32_t target, int level, int internalFormat, int width, int height,
                     int border, uint32_t format, uint32_t type, const void* pixels) {
    const int keptWidth = std::min(width, kQelLargestTexture);
    const int keptHeight = std::min(height, kQelLargestTexture);
    QEL_ASSERT(keptWidth == width && keptHeight == height,
               "The texture is larger than OpenGL allows and will be cut off");
    QelLogPrint("TEXTURE LOAD: Level %d, Size %d x %d, Border %d\n", level, keptWidth, keptHeight,
                border);
    if (const GLenum error = glGetError(); error != GL_NO_ERROR)
        QelLogPrint("ERROR!!!! Bad State right before texture loading: GL ERROR is '%s'!\n",
                    QelGLErrorText(error));

    const RowLengthGuard rows(width);
    glTexImage2D(target, level, internalFormat, keptWidth, keptHeight, border, format, type,
                 pixels);
    ThrowOnUploadError("Texture");
    if (QelMagicFileExists(kMarkerRandomTextureThrow)) throw ExceptionOGL("Random texture throw");
    LogBoundTexture("Texture2D", target);
}

void QelGLTexImage3D(uint32_t target, int level, int internalFormat, int width, int height,
                     int depth, int border, uint32_t format, uint32_t type, const void* pixels) {
    glTexImage3D(target, level, internalFormat, width, height, depth, border, format, type, pixels);
    ThrowOnUploadError("Texture 3D");
    if (QelMagicFileExists(kMarkerRandom3DTextureThrow))
        throw ExceptionOGL("Random 3D texture throw");
    LogBoundTexture("Texture3D", target);
}

void QelGLBuild2DMipmaps(uint32_t target, int internalFormat, int width, int height,
                         uint32_t format, uint32_t type, const void* pixels) {
    QelLogPrint("TEXTURE LOAD: Building MIPMAPS....\n");
    gluBuild2DMipmaps(target, internalFormat, width, height, format, type, pixels);
    ThrowOnUploadError("Texture");
    LogBoundTexture("2DMipmap", target);
}

void QelGLDeleteTextures(int count, uint32_t* textures) {
    for (int i = 0; i < count; ++i) {
        if (textures[i] == kQelGLNoObject) continue;
        QelLogPrint("Deleting texture # %d ... OK\n", static_cast<int>(textures[i]));
        glDeleteTextures(1, &textures[i]);
        textures[i] = kQelGLNoObject;
    }
}

void QelGLLogStoredFormat(const char* label, const QelGLObject& texture) {
    if (QelLogPrint == QelLogNoOp) return;
    const GLuint before = texture.currentBinding();
    glBindTexture(texture.target(), texture.objectID());
    LogBoundTexture(label, texture.target());
    glBindTexture(texture.target(), before);
}

bool QelGLCheckTextureResident(uint32_t texture) {
    GLboolean resides;
    if (glAreTexturesResident(1, &texture, &resides)) return true;
    QelLogPrint("--- WARNING - Texture #%d is NOT RESIDENT!\n", static_cast<int>(texture));
    return false;
}

int QelGLCheckAvailableVRAM(int most) {
    constexpr int kSide = 512; // a megabyte
    QelLogPrint("+++ Checking Available VRAM... \n");
    const std::vector<uint8_t> pixels(size_t{4} * kSide * kSide);
    std::vector<uint32_t> names(most, kQelGLNoObject);
    int resident = 0;
    try {
        for (; resident < most; ++resident) {
            glGenTextures(1, &names[resident]);
            glBindTexture(GL_TEXTURE_2D, names[resident]);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
            QelGLTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, kSide, kSide, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                            pixels.data());
            if (!QelGLCheckTextureResident(names[resident])) break;
        }
    } catch (const ExceptionOGL&) {
        // The card is full.
    }
    QelLogPrint("--- Texture #%d is a first non-resident texture!\n", resident);
    glBindTexture(GL_TEXTURE_2D, 0);
    QelGLDeleteTextures(most, names.data());
    return resident;
}

bool QelGLTestTexture3DProxy(int internalFormat, int width, int height, int depth) {
    const bool color =
        internalFormat == GL_RGBA || internalFormat == GL_RGBA8 || internalFormat == GL_RGBA16F_ARB;
    const bool luminance = internalFormat == GL_LUMINANCE || internalFormat == GL_LUMINANCE8 ||
                           internalFormat == GL_LUMINANCE16F_ARB;
    if (!color && !luminance) return false;

    GLuint texture = 0;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_3D, texture);
    glGetError();
    glTexImage3D(GL_TEXTURE_3D, 0, internalFormat, width, height, depth, 0,
                 color ? GL_RGBA : GL_LUMINANCE, GL_UNSIGNED_BYTE, nullptr);
    const bool made = glGetError() == GL_NO_ERROR;
    const StoredBits bits = made ? ReadStoredBits(GL_TEXTURE_3D) : StoredBits{};
    QelLogPrint(
        "+Texture3DPROXY: Dimensions (%d x %d x %d) RGBAbits: %d %d %d %d, Luminance bits: %d\n",
        width, height, depth, bits.red, bits.green, bits.blue, bits.alpha, bits.luminance);
    glBindTexture(GL_TEXTURE_3D, 0);
    glDeleteTextures(1, &texture);
    if (luminance) return bits.luminance > 0;
    return bits.red > 0 && bits.green > 0 && bits.blue > 0 && bits.alpha > 0;
}
