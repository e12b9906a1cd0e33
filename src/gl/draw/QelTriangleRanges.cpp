#include "gl/draw/QelTriangleRanges.h"

#include <algorithm>

#include "base/QelMemory.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshTriangulation.h"

QelTriangleRanges::QelTriangleRanges(const QelMesh& mesh)
    : fTriangles(reinterpret_cast<const Corners*>(mesh.triangle)),
      fFirst(mesh.face ? size_t(std::max(mesh.faces, 0)) + 1 : 1) {
    if (!mesh.triangle || mesh.triangles < 1) {
        SplitPolygons(mesh);
        return;
    }
    Count(mesh);
}

QelTriangleRanges::QelTriangleRanges(const QelMesh& mesh, const QelFaceBlock& block)
    : fTriangles(reinterpret_cast<const Corners*>(mesh.triangle)),
      fFirstFace(block.firstFace),
      fFirst(size_t(block.endFace - block.firstFace) + 1) {
    fFirst[0] = block.firstTriangle;
    Count(mesh);
}

void QelTriangleRanges::Count(const QelMesh& mesh) {
    for (size_t i = 0; i + 1 < fFirst.size(); i++)
        fFirst[i + 1] =
            std::min(fFirst[i] + QelMeshFaceTriangleCount(mesh.face[size_t(fFirstFace) + i]),
                     size_t(mesh.triangles));
}

void QelTriangleRanges::SplitPolygons(const QelMesh& mesh) {
    for (size_t index = 0; index + 1 < fFirst.size(); index++) {
        QelMeshFace face = mesh.face[index];
        const auto isThere = [&](uint32_t vertex) { return QelMeshHasVertex(mesh, vertex); };
        const bool isUsable = face.points && face.numPoints >= 3 && mesh.vertex &&
                              std::all_of(face.points, face.points + face.numPoints, isThere);
        const bool isWhole = isUsable && face.numPoints > 3 && !QelMeshFaceTriangleCount(face);
        if (isWhole) {
            face.triangleCorners = nullptr;
            QelTriangulateFace(&face, mesh.vertex);
        }
        const int32_t count = isUsable ? QelMeshFaceTriangleCount(face) : 0;
        for (int32_t triangle = 0; triangle < count; triangle++) {
            Corners& corners = fOwn.emplace_back();
            for (uint32_t i = 0; i < 3; i++) {
                const uint32_t corner =
                    face.numPoints > 3 ? face.triangleCorners[3 * triangle + int32_t(i)] : i;
                corners[i] = face.points[corner < uint32_t(face.numPoints) ? corner : 0];
            }
        }
        if (isWhole) QelMemoryFree(face.triangleCorners);
        fFirst[index + 1] = fOwn.size();
    }
    fTriangles = fOwn.data();
}
