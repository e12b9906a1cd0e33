#include "gl/draw/GLVertexCache.h"

#include <GL/glew.h>

#include "gl/errors/QelGLDiagnostics.h"

void GLVertexCache::AddVertex(const float4& position, const float4& color, uint8_t tag) {
    fPositions.push_back(position);
    fColors.push_back(color);
    fTags.push_back(tag);
    SetStreams();
}

void GLVertexCache::SetStreams() {
    fVertexStream.Set(fPositions.data(), fPositions.size());
    fColorStream.Set(fColors.data(), fColors.size());
}

void GLVertexCache::UploadStreams() {
    fVertexStream.UploadToGPU();
    fColorStream.UploadToGPU();
}

void GLVertexCache::Clear() {
    fPositions.clear();
    fColors.clear();
    fTags.clear();
    SetStreams();
    fVertexStream.ReleaseGPUBuffer();
    fColorStream.ReleaseGPUBuffer();
}

void GLVertexCache::Draw(uint32_t primitive, bool withColors) const {
    if (IsEmpty()) return;
    fVertexStream.Bind();
    if (withColors) fColorStream.Bind();
    glDrawArrays(primitive, 0, GLsizei(VertexCount()));
    if (withColors) fColorStream.Unbind();
    fVertexStream.Unbind();
    QelGLErrorCheckpoint();
}
