// Which triangles of a mesh's list belong to a face.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "records/QelMesh.h"
#include "scene/mesh/QelMeshTriangulation.h"

class QelTriangleRanges {
public:
    using Corners = std::array<uint32_t, 3>; // vertices

    explicit QelTriangleRanges(const QelMesh& mesh)
        : fTriangles(reinterpret_cast<const Corners*>(mesh.triangle)),
          fFirst(size_t(std::max(mesh.faces, 0)) + 1) {
        const size_t count = mesh.triangle ? size_t(std::max(mesh.triangles, 0)) : 0;
        for (size_t face = 0; face + 1 < fFirst.size(); face++)
            fFirst[face + 1] =
                std::min(fFirst[face] + QelMeshFaceTriangleCount(mesh.face[face]), count);
    }

    std::span<const Corners> TrianglesOf(int face) const {
        const size_t first = fFirst[size_t(face)], end = fFirst[size_t(face) + 1];
        return {fTriangles + first, end - first};
    }

private:
    const Corners* const fTriangles;
    std::vector<size_t> fFirst; // by face
};
