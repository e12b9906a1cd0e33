// A mesh of polygons as the host hands it over. Checks at its end that everything was released.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "HostMemory.h"
#include "editing/mesh/QelMeshPreparation.h"
#include "records/engine/QelErrorCode.h"
#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"

// What the call throws, or QEL_ERROR_NONE.
template <class Call>
QelErrorCode ErrorOf(const Call& call) {
    try {
        call();
        return QEL_ERROR_NONE;
    } catch (const qel_exception& exception) {
        return exception.code;
    }
}

class PolygonMesh {
public:
    using Indices = std::vector<uint32_t>;

    PolygonMesh(const std::vector<QelVector3>& positions, const std::vector<Indices>& polygons)
        : fMesh(
              QelCreateMesh("polygons", int(positions.size()), int(polygons.size()), 0, 0, 0, 0)) {
        std::copy(positions.begin(), positions.end(), fMesh->vertex);
        for (size_t i = 0; i < polygons.size(); ++i) {
            QelMeshFace& face = fMesh->face[i];
            face.numPoints = int32_t(polygons[i].size());
            face.points = NewArray(polygons[i]);
            face.flags = kQelNewFaceFlags;
            face.faceNormal = {0, 0, 1};
        }
    }
    ~PolygonMesh() {
        QelReleaseRecord(fMesh);
        EXPECT_EQ(fMemory.BlocksOut(), 0u);
    }

    QelMesh& operator*() { return *fMesh; }
    QelMesh* operator->() { return fMesh; }
    QelMesh* Get() { return fMesh; }
    HostMemory& Memory() { return fMemory; }

    // Texture coordinates, with the indices of each face's corners.
    void SetTexture(const std::vector<QelVector2>& coordinates,
                    const std::vector<Indices>& corners) {
        fMesh->textures = int32_t(coordinates.size());
        fMesh->texture = NewArray(coordinates);
        for (size_t i = 0; i < corners.size(); ++i)
            fMesh->face[i].textures = NewArray(corners[i]);
    }

    QelErrorCode Prepare(int32_t materials = 1) {
        return ErrorOf([&] { QelPrepareMesh(fMesh, {.materialCount = materials}); });
    }

    template <class T>
    static T* NewArray(const std::vector<T>& values) {
        return std::copy(values.begin(), values.end(), QelAllocateArray<T>(values.size())) -
               values.size();
    }

private:
    HostMemory fMemory;
    QelMesh* fMesh;
};

// The corners and sides of the cube from 0 to 1, seen counter-clockwise from outside.
inline std::vector<QelVector3> CubePositions() {
    std::vector<QelVector3> positions;
    for (int i = 0; i < 8; ++i)
        positions.push_back({float(i & 1), float(i >> 1 & 1), float(i >> 2)});
    return positions;
}
inline std::vector<PolygonMesh::Indices> CubeSides() {
    return {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
}
