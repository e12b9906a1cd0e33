#include "gl/draw/GLVertexCache.h"

#include <GL/glew.h>

#include "gl/errors/QelGLDiagnostics.h"

template <typename Vertices>
void GLVertexStreams<Vertices>::AddVertex(const Position& position, const Color& color) {
    fPositions.push_back(position);
    fColors.push_back(color);
    SetStreams();
}

template <typename Vertices>
void GLVertexStreams<Vertices>::SetStreams() {
    fVertexStream.Set(fPositions.data(), fPositions.size());
    fColorStream.Set(fColors.data(), fColors.size());
}

template <typename Vertices>
void GLVertexStreams<Vertices>::UploadStreams() {
    fVertexStream.UploadToGPU();
    fColorStream.UploadToGPU();
}

template <typename Vertices>
void GLVertexStreams<Vertices>::Clear() {
    fPositions.clear();
    fColors.clear();
    SetStreams();
    fVertexStream.ReleaseGPUBuffer();
    fColorStream.ReleaseGPUBuffer();
}

template <typename Vertices>
void GLVertexStreams<Vertices>::Draw(uint32_t primitive, bool withColors) const {
    if (IsEmpty()) return;
    fVertexStream.Bind();
    if (withColors) fColorStream.Bind();
    glDrawArrays(primitive, 0, GLsizei(VertexCount()));
    if (withColors) fColorStream.Unbind();
    fVertexStream.Unbind();
    QelGLErrorCheckpoint();
}

template class GLVertexStreams<QelFullVertices>;
template class GLVertexStreams<QelFlatVertices>;

void GLVertexCache::AddVertex(const float4& position, const float4& color, uint8_t tag) {
    GLVertexStreams::AddVertex(position, color);
    fTags.push_back(tag);
}

void GLVertexCache::Clear() {
    GLVertexStreams::Clear();
    fTags.clear();
}
