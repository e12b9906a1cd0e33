#include "editing/mesh/QelVadozadMeshConverter.h"

#include <algorithm>
#include <array>

#include "base/QelAssert.h"
#include "base/QelMemory.h"
#include "grids/surface/DualMarchingCubes.h"
#include "math/matrix/QelMatrix.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

using Corners = std::array<uint32_t, 3>;

uint32_t* MakeIndices(const Corners& corners) {
    void* block = QelMemoryAllocTracked(sizeof corners, true);
    return std::copy(corners.begin(), corners.end(), static_cast<uint32_t*>(block)) -
           corners.size();
}

// Hands the face's arrays over to the mesh. Throws qel_exception without memory.
void AddTriangle(QelMesh* mesh, const Corners& corners, int32_t* capacity) {
    QelMeshFace face = {};
    try {
        face.numPoints = 3;
        face.flags = kQelNewFaceFlags;
        face.host20 = 1;
        face.points = MakeIndices(corners);
        face.normals = MakeIndices({0, 0, 0});
        face.textures = MakeIndices(corners);
        face.attributes = MakeIndices({1, 1, 1});
        if (!QelMeshAddFace(mesh, face, capacity)) QelThrowMemoryError();
    } catch (...) {
        QelMeshReleaseFaceArrays(&face);
        throw;
    }
}

} // namespace

bool QelVadozadConvertToMesh(QelGrid3DGeom* grid, QelMesh* mesh) {
    GRZ::IndexedSurface surface;
    // Grid coordinates, where the first root cell starts at 0.
    GRZ::DualMarchingCubes(grid, grid->GetValues(), GRZ::SurfaceEdge::kOpen, {0.5f, 0.5f, 0.5f},
                           {1, 1, 1})
        .Extract(0, &surface);

    const uint32_t first = uint32_t(mesh->vertices);
    int32_t vertexCapacity = mesh->vertices ? mesh->vertices : int32_t(surface.vertices.size());
    for (const QelVector3& vertex : surface.vertices)
        if (!QelMeshAddVertex(mesh, TransformPoint(grid->GetFrame().GetToWorld(), vertex),
                              &vertexCapacity))
            return false;

    int32_t faceCapacity = mesh->faces ? mesh->faces : int32_t(surface.triangles.size() / 3);
    try {
        for (size_t i = 0; i < surface.triangles.size(); i += 3)
            AddTriangle(mesh,
                        {first + surface.triangles[i], first + surface.triangles[i + 1],
                         first + surface.triangles[i + 2]},
                        &faceCapacity);
    } catch (const qel_exception&) {
        QEL_ASSERT(false, "There is no memory for the surface's faces");
        return false;
    }
    return true;
}
