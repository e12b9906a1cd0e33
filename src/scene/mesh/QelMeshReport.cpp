#include "scene/mesh/QelMeshReport.h"

#include <algorithm>
#include <span>

#include "base/QelLog.h"
#include "records/QelMesh.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshTriangulation.h"

namespace {

// Whether one number tells a corner's position, normal and texture coordinate.
bool HasOneStream(const QelMeshFace& face) {
    const auto isSame = [&](const uint32_t* indices) {
        return !indices || indices == face.points ||
               (face.points &&
                std::equal(indices, indices + std::max(face.numPoints, 0), face.points));
    };
    return isSame(face.normals) && isSame(face.textures);
}

bool IsCutUp(const QelMeshFace& face) {
    return face.numPoints <= 3 || QelMeshFaceTriangleCount(face);
}

} // namespace

void QelReportIncompleteMesh(const QelMesh& mesh) {
    if (QelLogPrint == QelLogNoOp) return; // reading all faces takes a while
    const std::span faces = QelMeshGetFaces(mesh);
    int64_t triangles = 0;
    for (const QelMeshFace& face : faces)
        triangles += QelMeshFaceTriangleCount(face);
    const struct {
        bool isThere;
        const char* what;
    } parts[] = {
        {!faces.empty(), "faces"},
        {mesh.vertex && mesh.vertices > 0, "vertices"},
        {mesh.normal && mesh.normals == mesh.vertices, "a normal for each vertex"},
        {!mesh.texture || mesh.textures == mesh.vertices, "a texture coordinate for each vertex"},
        {std::ranges::all_of(faces, HasOneStream),
         "one number for the position, normal and texture coordinate of a corner"},
        {std::ranges::all_of(faces, IsCutUp),
         "the triangleCorners of a face with more than three corners"},
        {mesh.triangle && mesh.triangles > 0 && mesh.triangles == triangles,
         "the triangle list of its faces"},
    };
    for (const auto& [isThere, what] : parts)
        if (!isThere) QelLogPrint("WARNING: Mesh '%s' lacks %s.\n", mesh.name, what);
}
