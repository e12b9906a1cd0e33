#pragma once

#include <cstdint>

#include "zyn/core/parameters/VertexAttribute.h"
#include "zyn/math/Matrix4.h"

namespace ZYN {

class TriangleMesh;

// The vertices of a mesh in the world. Each has a record with one float4 for every attribute of the
// mesh, in the order of the VERTEX_ATTRIBUTE bits, so that all data of a vertex is together. The
// position comes first.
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

    // The record of a vertex: its position with w = 1, followed by the other attributes.
    const float4* getVertex(uint32_t vertex) const {
        return mpRecords + static_cast<uint64_t>(vertex) * mnSlots;
    }

    // The place of a vertex stream's attribute in each record; -1 if the mesh doesn't have it.
    int getSlot(int stream) const { return mSlots[stream]; }

    // Checks a face from the client. False if it is null or has an invalid vertex.
    bool hasVerticesOf(const uint32_t* face) const {
        const uint32_t count = mnCount;
        return face && face[0] < count && face[1] < count && face[2] < count;
    }

private:
    int32_t mnCount = 0;
    int32_t mnSlots = 0;
    int8_t mSlots[kVertexStreams] = {-1, -1, -1, -1, -1, -1, -1, -1, -1, -1};
    float4* mpRecords = nullptr;
};

} // namespace ZYN
