// What the line and the triangle cache have in common: coloured vertices that are built once, kept
// on the graphics card, and drawn in every frame.
#pragma once

#include <cstdint>
#include <vector>

#include "gl/draw/QelGLVertexAttributeStreamState.h"
#include "math/float4.h"

class GLVertexCache {
public:
    bool IsEmpty() const { return fPositions.empty(); }
    size_t VertexCount() const { return fPositions.size(); }

    // After the last vertex was added. Without it the next draw takes them from memory. Throws
    // ExceptionOGL when the card has no room.
    void UploadStreams();

    // Forgets all vertices, here and on the card.
    void Clear();

protected:
    GLVertexCache() = default;
    ~GLVertexCache() = default;

    void AddVertex(const float4& position, const float4& color, uint8_t tag);
    // Without colours the current OpenGL colour applies.
    void Draw(uint32_t primitive, bool withColors) const;

    std::vector<float4> fPositions;
    std::vector<float4> fColors;
    std::vector<uint8_t> fTags; // one for each vertex, by which its owner finds it again

private:
    void SetStreams();

    QelGLVertexAttributeStreamState fVertexStream{QelStreamType::kVertex4};
    QelGLVertexAttributeStreamState fColorStream{QelStreamType::kColor4};
};
