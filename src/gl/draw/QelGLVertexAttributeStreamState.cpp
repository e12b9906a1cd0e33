#include "gl/draw/QelGLVertexAttributeStreamState.h"

#include <GL/glew.h>

#include "base/QelFormat.h"
#include "base/QelLog.h"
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
    Allocate();
    gQelGLDrawTotals.geometryBytes += Size();
    return Size();
}

void QelGLVertexAttributeStreamState::Reserve(size_t count) {
    Set(nullptr, 0);
    fCount = count;
    Allocate();
}

void QelGLVertexAttributeStreamState::Write(size_t first,
                                            const QelGLVertexAttributeStreamState& elements) const {
    if (!elements.HasData()) return;
    glBindBuffer(GL_ARRAY_BUFFER, fBuffer);
    glBufferSubData(GL_ARRAY_BUFFER, GLintptr(first * KindOf(fType).size),
                    GLsizeiptr(elements.Size()), elements.fData);
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    gQelGLDrawTotals.geometryBytes += elements.Size();
}

void QelGLVertexAttributeStreamState::Allocate() {
    if (fBuffer == kQelGLNoObject) glGenBuffers(1, &fBuffer);
    QelLogPrint("GPU LOAD: %s Stream: \t\tBuffer #%d, allocating %s bytes in GPU memory... ",
                KindOf(fType).name, int(fBuffer), QelFormatWithThousands(Size()));
    // Indices, too: their own target belongs to the mesh that is bound.
    glBindBuffer(GL_ARRAY_BUFFER, fBuffer);
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(Size()), fData, GL_STATIC_DRAW);
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    if (const GLenum error = glGetError()) {
        QelLogPrint("ERROR: !!!Error Loading vertex stream buffer!\n");
        ReleaseGPUBuffer();
        throw ExceptionOGL("Vertex Buffer of out memory", error);
    }
    QelLogPrint("OK.\n");
    fIsUploaded = true;
}

void QelGLVertexAttributeStreamState::ReleaseGPUBuffer() {
    if (fBuffer != kQelGLNoObject) glDeleteBuffers(1, &fBuffer);
    fBuffer = kQelGLNoObject;
    fIsUploaded = false;
}

void QelGLVertexAttributeStreamState::Bind() const {
    if (!HasData()) return;
    const StreamKind& kind = KindOf(fType);
    if (kind.attribute == Attribute::kNone)
        return glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, fIsUploaded ? fBuffer : 0);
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
    if (!HasData()) return;
    const StreamKind& kind = KindOf(fType);
    if (kind.attribute == Attribute::kNone) return glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
    if (kind.attribute == Attribute::kTexCoord)
        glClientActiveTexture(GL_TEXTURE0 + kind.textureUnit);
    glDisableClientState(ClientStateOf(kind.attribute));
    glClientActiveTexture(GL_TEXTURE0);
}

void QelGLVertexAttributeStreamState::DrawTriangles(size_t first, size_t count,
                                                    size_t firstVertex) const {
    if (!HasData() || !count) return;
    const size_t offset = first * KindOf(fType).size;
    const void* const start = fIsUploaded ? reinterpret_cast<const void*>(offset)
                                          : static_cast<const uint8_t*>(fData) + offset;
    if (firstVertex)
        glDrawElementsBaseVertex(GL_TRIANGLES, GLsizei(3 * count), GL_UNSIGNED_INT, start,
                                 GLint(firstVertex));
    else
        glDrawElements(GL_TRIANGLES, GLsizei(3 * count), GL_UNSIGNED_INT, start);
    (fIsUploaded ? gQelGLDrawTotals.gpuTriangles : gQelGLDrawTotals.memoryTriangles) += count;
    QelGLErrorCheckpoint();
}
