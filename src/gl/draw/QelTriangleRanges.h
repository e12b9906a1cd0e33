// Which triangles of a mesh belong to a face. A mesh that was never prepared has no list of them;
// its polygons are split here.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "gl/draw/QelFaceBlocks.h"
#include "records/QelMesh.h"

class QelTriangleRanges {
public:
    using Corners = std::array<uint32_t, 3>; // vertices

    explicit QelTriangleRanges(const QelMesh& mesh);
    QelTriangleRanges(const QelMesh& mesh, const QelFaceBlock& block); // for its faces alone

    std::span<const Corners> TrianglesOf(int face) const {
        const size_t place = size_t(face - fFirstFace);
        const size_t first = fFirst[place], end = fFirst[place + 1];
        return {fTriangles + first, end - first};
    }

    // They stand in the mesh's own list, and last as long as that.
    bool AreOfMesh() const { return fOwn.empty(); }

private:
    void Count(const QelMesh& mesh);
    void SplitPolygons(const QelMesh& mesh);

    const Corners* fTriangles;
    int fFirstFace = 0;
    std::vector<size_t> fFirst; // by face, from that one on
    std::vector<Corners> fOwn;
};
