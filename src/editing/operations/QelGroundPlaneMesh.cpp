#include "editing/operations/QelGroundPlaneMesh.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "editing/mesh/QelMeshPreparation.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "records/QelScene.h"
#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

constexpr int kCorners = 4, kTriangles = 2;

// Half the size along each axis, and the plane's height above the bottom of the box.
struct PlaneSize {
    QelVector3 half;
    float lift;
};

PlaneSize ComputeSize(const QelBoundingBox9& box, float factor, bool square) {
    const QelVector3 extent = Extent(box);
    const float diagonal = Length(extent);
    const float radius = diagonal / std::sqrt(2.0f);
    if (square) return {{radius * factor, radius * factor, radius * factor}, 0};

    // Even a flat box gets a plane with an area.
    const float smallest = radius * 0.05f * factor;
    const auto half = [&](float side) { return std::max(side * factor * 0.5f, smallest); };
    const float lift = diagonal * 0.0001f;
    return {{half(extent.x), half(extent.y), half(extent.z)}, std::isfinite(lift) ? lift : 0};
}

void PlaceCorners(QelMesh* mesh, const QelBoundingBox9& box, uint32_t upAxis,
                  const PlaneSize& size) {
    static constexpr QelVector2 kTexture[kCorners] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    const bool isYUp = upAxis == kQelYUp;
    for (int i = 0; i < kCorners; ++i) {
        const QelVector2 side = {kTexture[i].x * 2 - 1, kTexture[i].y * 2 - 1};
        const float x = box.xCentre + side.x * size.half.x;
        mesh->vertex[i] =
            isYUp ? QelVector3{x, box.yMin + size.lift, box.zCentre + side.y * size.half.z}
                  : QelVector3{x, box.yCentre + side.y * size.half.y, box.zMin + size.lift};
        mesh->normal[i] = isYUp ? QelVector3{0, 1, 0} : QelVector3{0, 0, 1};
        mesh->texture[i] = kTexture[i];
    }
}

// Both triangles are counter-clockwise seen from above. Throws qel_exception without memory.
void MakeFaces(QelMesh* mesh, uint32_t upAxis) {
    static constexpr uint32_t kYUpCorners[kTriangles][3] = {{1, 0, 3}, {1, 3, 2}};
    static constexpr uint32_t kZUpCorners[kTriangles][3] = {{1, 3, 0}, {1, 2, 3}};
    for (int i = 0; i < kTriangles; ++i) {
        QelMeshFace& face = mesh->face[i];
        face.points = QelAllocateArray<uint32_t>(3);
        std::copy_n(upAxis == kQelYUp ? kYUpCorners[i] : kZUpCorners[i], 3, face.points);
        face.normals = face.textures = face.attributes = face.points;
        face.numPoints = 3;
        face.flags = kQelFaceShown;
    }
}

} // namespace

QelMesh* QelCreateGroundPlaneMesh(const QelBoundingBox9& box, uint32_t upAxis, float sizeFactor,
                                  int32_t materialIndex, bool square) {
    std::unique_ptr<QelMesh, void (*)(QelMesh*)> mesh(
        QelCreateMesh("Ground Plane", kCorners, kTriangles, kCorners, kCorners, 0, 0),
        QelReleaseRecord);
    if (!mesh) QelThrowMemoryError();
    mesh->meshKind = kQelMeshGroundPlane;
    mesh->objectMatrix = kQelIdentity;
    mesh->castShadows = 0;
    mesh->shadowCatcher = 1;
    PlaceCorners(mesh.get(), box, upAxis, ComputeSize(box, sizeFactor, square));
    MakeFaces(mesh.get(), upAxis);
    QelPrepareMesh(mesh.get(), {});
    // The preparation only knew the first material.
    for (int i = 0; i < mesh->faces; ++i)
        mesh->face[i].materialID = materialIndex;
    std::fill_n(mesh->faceMaterials, mesh->numFaceMaterials, uint32_t(materialIndex));
    return mesh.release();
}
