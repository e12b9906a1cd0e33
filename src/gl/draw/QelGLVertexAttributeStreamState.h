// One array of vertex data for fixed-function OpenGL, which reads it from the client's memory or
// from a copy in a buffer object. The array isn't owned.
#pragma once

#include <cstddef>
#include <cstdint>

#include "gl/errors/QelGLNoObject.h"

enum class QelStreamType : uint8_t {
    kVertex,        // 3 floats, as the following ones unless they say otherwise
    kTriangleIndex, // 3 indices of 32 bits for each triangle
    kNormal,
    kTexCoord, // 2 floats, on texture unit 0
    kTangent,  // on unit 2
    kBinormal, // on unit 3
    kColor4,   // 4 floats
    kVertex4,  // 4 floats
    kVertex2,  // 2 floats
    kColor3_8Bit,
};

class QelGLVertexAttributeStreamState {
public:
    explicit QelGLVertexAttributeStreamState(QelStreamType type) : fType(type) {}
    ~QelGLVertexAttributeStreamState() { ReleaseGPUBuffer(); }
    QelGLVertexAttributeStreamState(const QelGLVertexAttributeStreamState&) = delete;
    QelGLVertexAttributeStreamState& operator=(const QelGLVertexAttributeStreamState&) = delete;

    // `count` elements that must live until the next call. Null: there is nothing to bind. What the
    // card has is out of date from now on.
    void Set(const void* data, size_t count);
    bool HasData() const { return fCount > 0; }
    size_t Count() const { return fCount; }
    bool IsUploaded() const { return fIsUploaded; }
    size_t Size() const; // bytes

    // Copies the data to the graphics card, into the buffer of the last time if there is one.
    // Returns the bytes sent. Throws ExceptionOGL when the card has no room.
    size_t UploadToGPU();
    void ReleaseGPUBuffer();

    // Room for `count` elements on the card, whatever is there, and elements for a part of it.
    // Throws ExceptionOGL when there is none.
    void Reserve(size_t count);
    void Write(size_t first, const QelGLVertexAttributeStreamState& elements) const;

    // Does nothing without data; what it turned on, Unbind() turns off.
    void Bind() const;
    void Unbind() const;

    // For a triangle-index stream that is bound: draws `count` triangles from `first` on. Their
    // indices count from `firstVertex`.
    void DrawTriangles(size_t first, size_t count, size_t firstVertex = 0) const;

private:
    void Allocate();

    const void* fData = nullptr;
    size_t fCount = 0;
    uint32_t fBuffer = kQelGLNoObject;
    bool fIsUploaded = false;
    QelStreamType fType;
};
