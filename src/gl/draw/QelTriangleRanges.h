// Which triangles of a mesh belong to a face. A mesh that was never prepared has no list of them;
// its polygons are split here.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "records/QelMesh.h"

class QelTriangleRanges {
public:
    using Corners = std::array<uint32_t, 3>; // vertices

    explicit QelTriangleRanges(const QelMesh& mesh);

    std::span<const Corners> TrianglesOf(int face) const {
        const size_t first = fFirst[size_t(face)], end = fFirst[size_t(face) + 1];
        return {fTriangles + first, end - first};
    }

private:
    void SplitPolygons(const QelMesh& mesh);

    const Corners* fTriangles;
    std::vector<size_t> fFirst; // by face
    std::vector<Corners> fOwn;
};
