#include "gl/draw/QelGLStreams.h"

void QelGLStreams::UploadToGPU(bool withAttributes) {
    if (withAttributes)
        for (QelGLVertexAttributeStreamState& stream : attributes)
            stream.UploadToGPU();
    triangles.UploadToGPU();
    RememberPlaces();
}

void QelGLStreams::ReleaseGPUBuffers() {
    fArrays.reset();
    for (QelGLVertexAttributeStreamState& stream : attributes)
        stream.ReleaseGPUBuffer();
    triangles.ReleaseGPUBuffer();
}

void QelGLStreams::RememberPlaces() {
    fArrays.reset();
    if (QelGLVertexArrayObject::IsSupported()) fArrays.emplace();
}

void QelGLStreams::Bind() const {
    if (fArrays && fArrays->bind()) return;
    for (const QelGLVertexAttributeStreamState& stream : attributes)
        stream.Bind();
    triangles.Bind();
}

void QelGLStreams::Unbind() const {
    if (fArrays) return fArrays->unbind();
    for (const QelGLVertexAttributeStreamState& stream : attributes)
        stream.Unbind();
    triangles.Unbind();
}
