#pragma once

#include <cstdint>

#include "zyn/core/parameters/StreamDesc.h"
#include "zyn/core/parameters/VertexAttribute.h"
#include "zyn/math/Matrix4.h"

namespace ZYN {

class TriangleMesh;

// The vertices of a mesh in the world. Rays need their positions, which are kept; the other
// attributes are read from the client's streams when a hit asks for them.
class VertexRecords {
public:
    VertexRecords() = default;
    ~VertexRecords() { clear(); }
    VertexRecords(const VertexRecords&) = delete;
    VertexRecords& operator=(const VertexRecords&) = delete;

    // Transforms positions by `matrix` and directions by its normalMatrix(); their lengths change
    // with its scale. Colours and texture coordinates become floats.
    // False, without records, if the mesh has no vertices or positions, or there is no memory.
    bool build(const TriangleMesh& source, const Matrix4& matrix);
    void clear();

    int32_t getCount() const { return mnCount; }

    // The position of a vertex, with w = 1.
    const float4* getVertex(uint32_t vertex) const { return mpPositions + vertex; }

    // One stream's attribute, which the mesh must have, of a vertex or of a point between three.
    bool has(int stream) const { return mReaders[stream] != nullptr; }
    float4 get(int stream, uint32_t vertex) const { return toWorld(stream, read(stream, vertex)); }
    // `isCommon` tells whether the three have the same.
    float4 interpolate(int stream, const uint32_t* corners, const float4& weights,
                       bool* isCommon = nullptr) const {
        const __m128 a = read(stream, corners[0]), b = read(stream, corners[1]),
                     c = read(stream, corners[2]);
        if (isCommon)
            *isCommon = _mm_movemask_ps(_mm_and_ps(_mm_cmpeq_ps(a, b), _mm_cmpeq_ps(a, c))) == 15;
        const __m128 first = _mm_mul_ps(a, _mm_set1_ps(weights.x)),
                     second = _mm_mul_ps(b, _mm_set1_ps(weights.y)),
                     third = _mm_mul_ps(c, _mm_set1_ps(weights.z));
        return toWorld(stream, _mm_add_ps(_mm_add_ps(first, second), third));
    }

    // Checks a face from the client. False if it is null or has an invalid vertex.
    bool hasVerticesOf(const uint32_t* face) const {
        const uint32_t count = mnCount;
        return face && face[0] < count && face[1] < count && face[2] < count;
    }

private:
    using ElementReader = __m128 (*)(const void* element);

    // In registers: three floats that are written one by one can't be read as a vector at once.
    __m128 read(int stream, uint32_t vertex) const {
        return mReaders[stream](mStreams[stream].at(vertex));
    }
    float4 toWorld(int stream, const float4& value) const {
        constexpr uint32_t kDirections = VERTEX_NORMAL | VERTEX_TANGENT | VERTEX_BINORMAL;
        return kDirections >> stream & 1 ? TransformDirection(mNormals, value) : value;
    }

    int32_t mnCount = 0;
    float4* mpPositions = nullptr;
    StreamDesc mStreams[kVertexStreams];
    ElementReader mReaders[kVertexStreams] = {}; // null where the mesh has no stream
    Matrix4 mNormals = Matrix4::identity();
};

} // namespace ZYN
