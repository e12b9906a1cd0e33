#include "gl/draw/QelGLVertexAttributeStreamState.h"

#include <GL/glew.h>

#include "base/QelFormat.h"
#include "base/QelLog.h"
#include "gl/context/objects/QelGLDelete.h"
#include "gl/draw/QelGLDrawTotals.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLExceptions.h"

namespace {

enum class Attribute : uint8_t { kNone, kPosition, kNormal, kColor, kTexCoord };

struct StreamKind {
    const char* name;
    Attribute attribute;
    int components;
    GLenum type;
    uint8_t size; // of an element, in bytes
    uint8_t textureUnit;
};

// By QelStreamType.
constexpr StreamKind kKinds[] = {
    {"Vertex", Attribute::kPosition, 3, GL_FLOAT, 12, 0},
    {"TriangleIndex", Attribute::kNone, 3, GL_UNSIGNED_INT, 12, 0},
    {"Normal", Attribute::kNormal, 3, GL_FLOAT, 12, 0},
    {"TexCoord", Attribute::kTexCoord, 2, GL_FLOAT, 8, 0},
    {"Tangent", Attribute::kTexCoord, 3, GL_FLOAT, 12, 2},
    {"Binormal", Attribute::kTexCoord, 3, GL_FLOAT, 12, 3},
    {"Color4", Attribute::kColor, 4, GL_FLOAT, 16, 0},
    {"Vertex4", Attribute::kPosition, 4, GL_FLOAT, 16, 0},
    {"Vertex2", Attribute::kPosition, 2, GL_FLOAT, 8, 0},
    {"Color3_8Bit", Attribute::kColor, 3, GL_UNSIGNED_BYTE, 3, 0},
};

const StreamKind& KindOf(QelStreamType type) { return kKinds[size_t(type)]; }

GLenum TargetOf(QelStreamType type) {
    return type == QelStreamType::kTriangleIndex ? GL_ELEMENT_ARRAY_BUFFER : GL_ARRAY_BUFFER;
}

GLenum ClientStateOf(Attribute attribute) {
    switch (attribute) {
        case Attribute::kPosition:
            return GL_VERTEX_ARRAY;
        case Attribute::kNormal:
            return GL_NORMAL_ARRAY;
        case Attribute::kColor:
            return GL_COLOR_ARRAY;
        default:
            return GL_TEXTURE_COORD_ARRAY;
    }
}

} // namespace

void QelGLVertexAttributeStreamState::Set(const void* data, size_t count) {
    fData = count ? data : nullptr;
    fCount = data ? count : 0;
    fIsUploaded = false;
}

size_t QelGLVertexAttributeStreamState::Size() const { return fCount * KindOf(fType).size; }

size_t QelGLVertexAttributeStreamState::UploadToGPU() {
    if (!HasData()) {
        ReleaseGPUBuffer();
        return 0;
    }
    if (fBuffer == kQelGLNoObject) glGenBuffers(1, &fBuffer);
    QelLogPrint("GPU LOAD: %s Stream: \t\tBuffer #%d, allocating %s bytes in GPU memory... ",
                KindOf(fType).name, int(fBuffer), QelFormatWithThousands(Size()));
    const GLenum target = TargetOf(fType);
    glBindBuffer(target, fBuffer);
    glBufferData(target, GLsizeiptr(Size()), fData, GL_STATIC_DRAW);
    glBindBuffer(target, 0);
    if (const GLenum error = glGetError()) {
        QelLogPrint("ERROR: !!!Error Loading vertex stream buffer!\n");
        ReleaseGPUBuffer();
        throw ExceptionOGL("Vertex Buffer of out memory", error);
    }
    QelLogPrint("OK.\n");
    gQelGLDrawTotals.geometryBytes += Size();
    fIsUploaded = true;
    return Size();
}

void QelGLVertexAttributeStreamState::ReleaseGPUBuffer() {
    if (fBuffer != kQelGLNoObject) QelGLDelete(glDeleteBuffers, fBuffer);
    fBuffer = kQelGLNoObject;
    fIsUploaded = false;
}

void QelGLVertexAttributeStreamState::Bind() const {
    const StreamKind& kind = KindOf(fType);
    if (!HasData() || kind.attribute == Attribute::kNone) return;
    glBindBuffer(GL_ARRAY_BUFFER, fIsUploaded ? fBuffer : 0);
    const void* const start = fIsUploaded ? nullptr : fData;
    if (kind.attribute == Attribute::kTexCoord)
        glClientActiveTexture(GL_TEXTURE0 + kind.textureUnit);
    glEnableClientState(ClientStateOf(kind.attribute));
    switch (kind.attribute) {
        case Attribute::kPosition:
            glVertexPointer(kind.components, kind.type, 0, start);
            break;
        case Attribute::kNormal:
            glNormalPointer(kind.type, 0, start);
            break;
        case Attribute::kColor:
            glColorPointer(kind.components, kind.type, 0, start);
            break;
        default:
            glTexCoordPointer(kind.components, kind.type, 0, start);
    }
    glClientActiveTexture(GL_TEXTURE0);
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    QelGLErrorCheckpoint();
}

void QelGLVertexAttributeStreamState::Unbind() const {
    const StreamKind& kind = KindOf(fType);
    if (!HasData() || kind.attribute == Attribute::kNone) return;
    if (kind.attribute == Attribute::kTexCoord)
        glClientActiveTexture(GL_TEXTURE0 + kind.textureUnit);
    glDisableClientState(ClientStateOf(kind.attribute));
    glClientActiveTexture(GL_TEXTURE0);
}

void QelGLVertexAttributeStreamState::DrawTriangles(size_t first, size_t count) const {
    if (!HasData() || !count) return;
    const size_t offset = first * KindOf(fType).size;
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, fIsUploaded ? fBuffer : 0);
    const void* const start = fIsUploaded ? reinterpret_cast<const void*>(offset)
                                          : static_cast<const uint8_t*>(fData) + offset;
    glDrawElements(GL_TRIANGLES, GLsizei(3 * count), GL_UNSIGNED_INT, start);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
    (fIsUploaded ? gQelGLDrawTotals.gpuTriangles : gQelGLDrawTotals.memoryTriangles) += count;
    QelGLErrorCheckpoint();
}
