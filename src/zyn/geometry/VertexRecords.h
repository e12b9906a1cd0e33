#pragma once

#include <cstdint>

#include "zyn/core/VertexAttribute.h"
#include "zyn/math/Matrix4.h"

namespace ZYN {

class TriangleMesh;

// The vertices of a mesh as they stand in the world. Each vertex has a record with one float4 for
// every attribute of the mesh, in the order of the VERTEX_ATTRIBUTE bits, so that whatever a hit
// needs of a vertex lies side by side. The position comes first.
class VertexRecords {
public:
    VertexRecords() = default;
    ~VertexRecords() { clear(); }
    VertexRecords(const VertexRecords&) = delete;
    VertexRecords& operator=(const VertexRecords&) = delete;

    // Carries positions through `matrix` and the other directions through its normalMatrix(); their
    // lengths change with its scale. Colours and texture coordinates become floats.
    // False, and no records, when the mesh has no vertices or no positions, or there is no memory.
    bool build(const TriangleMesh& source, const Matrix4& matrix);
    void clear();

    int32_t getCount() const { return mnCount; }

    // The record of a vertex: its position, with w = 1, and the other attributes behind it.
    const float4* getVertex(uint32_t vertex) const {
        return mpRecords + static_cast<uint64_t>(vertex) * mnSlots;
    }

    // Where in each record the attribute of a vertex stream lies; -1 when the mesh hasn't got it.
    int getSlot(int stream) const { return mSlots[stream]; }

    // Faces come from the client. False when one names a vertex that doesn't exist, or is null.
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
