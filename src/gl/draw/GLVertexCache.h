// What the line and the triangle cache have in common: coloured vertices that are built once, kept
// on the graphics card, and drawn in every frame.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "gl/draw/QelGLVertexAttributeStreamState.h"
#include "math/float4.h"
#include "records/QelTypes.h"

// How a vertex is kept: with room for everything, or for what lies in a plane in plain colours.
struct QelFullVertices {
    using Position = float4;
    using Color = float4;
    static constexpr QelStreamType kPositions = QelStreamType::kVertex4;
    static constexpr QelStreamType kColors = QelStreamType::kColor4;
};
struct QelFlatVertices {
    using Position = QelVector2;
    using Color = std::array<uint8_t, 3>; // red, green and blue
    static constexpr QelStreamType kPositions = QelStreamType::kVertex2;
    static constexpr QelStreamType kColors = QelStreamType::kColor3_8Bit;
};

template <typename Vertices>
class GLVertexStreams {
public:
    using Position = typename Vertices::Position;
    using Color = typename Vertices::Color;

    bool IsEmpty() const { return fPositions.empty(); }
    size_t VertexCount() const { return fPositions.size(); }

    // After the last vertex was added. Without it the next draw takes them from memory. Throws
    // ExceptionOGL when the card has no room.
    void UploadStreams();

    // Forgets all vertices, here and on the card.
    void Clear();

protected:
    GLVertexStreams() = default;
    ~GLVertexStreams() = default;

    void AddVertex(const Position& position, const Color& color);
    // Without colours the current OpenGL colour applies.
    void Draw(uint32_t primitive, bool withColors) const;

    std::vector<Position> fPositions;
    std::vector<Color> fColors;

private:
    void SetStreams();

    QelGLVertexAttributeStreamState fVertexStream{Vertices::kPositions};
    QelGLVertexAttributeStreamState fColorStream{Vertices::kColors};
};

class GLVertexCache : public GLVertexStreams<QelFullVertices> {
public:
    void Clear();

protected:
    GLVertexCache() = default;
    ~GLVertexCache() = default;

    void AddVertex(const float4& position, const float4& color, uint8_t tag);

    std::vector<uint8_t> fTags; // one for each vertex, by which its owner finds it again
};
