// The arrays that meshes are drawn from: those of one mesh, or of several that lie one after the
// other.
#pragma once

#include <optional>

#include "gl/context/objects/QelGLVertexArrayObject.h"
#include "gl/draw/QelGLVertexAttributeStreamState.h"

struct QelGLStreams {
    // Sends them to the graphics card. Throws ExceptionOGL when it has no room.
    void UploadToGPU(bool withAttributes);
    void ReleaseGPUBuffers();
    // To be called when they lie elsewhere on the card.
    void RememberPlaces();

    void Bind() const;
    void Unbind() const;

    QelGLVertexAttributeStreamState triangles{QelStreamType::kTriangleIndex};
    QelGLVertexAttributeStreamState attributes[6] = {
        QelGLVertexAttributeStreamState(QelStreamType::kVertex),
        QelGLVertexAttributeStreamState(QelStreamType::kNormal),
        QelGLVertexAttributeStreamState(QelStreamType::kTexCoord),
        QelGLVertexAttributeStreamState(QelStreamType::kTangent),
        QelGLVertexAttributeStreamState(QelStreamType::kBinormal),
        QelGLVertexAttributeStreamState(QelStreamType::kColor3_8Bit)};

private:
    std::optional<QelGLVertexArrayObject> fArrays; // none: each stream is bound by itself
};
