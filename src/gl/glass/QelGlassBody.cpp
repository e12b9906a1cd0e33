#include "gl/glass/QelGlassBody.h"

#include <algorithm>
#include <cmath>

#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "records/QelMesh.h"

namespace {

bool IsOfOneMaterial(const QelMesh& mesh) {
    const auto isFirst = [&](const QelMeshFace& face) {
        return face.materialID == mesh.face->materialID;
    };
    return mesh.face && std::all_of(mesh.face, mesh.face + mesh.faces, isFirst);
}

} // namespace

QelGlassBody QelGetGlassBody(const QelMesh& mesh) {
    constexpr float kRound = 1, kHollow = 0.5f, kOpen = 0.005f;
    if (!mesh.triangle || !mesh.vertex || !mesh.normal || mesh.normals < mesh.vertices) return {};

    const QelVector3 middle = {mesh.bbox.xMin + mesh.bbox.xMax, mesh.bbox.yMin + mesh.bbox.yMax,
                               mesh.bbox.zMin + mesh.bbox.zMax};
    double volume = 0, surface = 0, turned = 0;
    QelVector3 sum = {0, 0, 0};
    for (int i = 0; i < mesh.triangles; i++) {
        const uint32_t* corners = &mesh.triangle[3 * size_t(i)];
        if (*std::max_element(corners, corners + 3) >= uint32_t(mesh.vertices)) continue;
        const QelVector3 a = mesh.vertex[corners[0]];
        const QelVector3 across = Cross(mesh.vertex[corners[1]] - a, mesh.vertex[corners[2]] - a);
        const float area = Length(across);
        if (!(area > 0)) continue;
        volume += Dot(a - middle * 0.5f, across);
        surface += area;
        sum = sum + across;
        // How much the smooth surface differs from the flat one: the less, the more triangles it
        // has.
        turned += area - std::fabs(Dot(mesh.normal[corners[0]], across));
    }
    // The sides of a closed body face all ways alike.
    if (!(turned * mesh.triangles > kRound * surface) || Length(sum) > kOpen * surface) return {};
    // Of a ball, whose volume is a sixth of its surface times its diameter.
    const float size = float(2 * std::fabs(volume) / surface);
    const QelVector3 extent = Extent(mesh.bbox);
    if (!(size > kHollow * std::cbrt(extent.x * extent.y * extent.z))) return {};
    return {size, volume > 0 && IsOfOneMaterial(mesh)};
}
