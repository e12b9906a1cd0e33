#include "scene/skin/QelFaceNormals.h"

#include <span>

#include "math/QelVector.h"
#include "math/shapes/QelPolygonArea.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/skin/QelSkinTransformer.h"

std::optional<QelVector3> QelMeshComputeFaceNormalVector(const QelMesh& mesh, int32_t face,
                                                         const QelSkinTransformer* skin) {
    if (!mesh.face || !mesh.vertex || face < 0 || face >= mesh.faces) return std::nullopt;
    const QelMeshFace& polygon = mesh.face[face];
    if (polygon.numPoints < 3 || !polygon.points) return std::nullopt;

    QelPolygonArea area;
    for (const uint32_t vertex : std::span(polygon.points, size_t(polygon.numPoints))) {
        if (!QelMeshHasVertex(mesh, vertex)) return std::nullopt;
        const float4 position = ToPoint(mesh.vertex[vertex]);
        area.Add(skin ? skin->SkinPoint(position, int32_t(vertex)) : position);
    }
    return area.Normal();
}
