// A chart is a part of a mesh that can be flattened without overlap: connected faces of one
// material with similar normals.
#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "base/QelMemory.h"
#include "grids/loose/QelLooseGeomElementQuadtree.h"
#include "records/QelMesh.h"

// The new texture coordinates of a mesh, which stays unchanged until they are complete.
struct QelUVLayout {
    explicit QelUVLayout(const QelMesh& source) : mesh(source), corners(source.faces) {}

    const QelMesh& mesh;
    std::vector<QelVector2> texCoords;
    // The future QelMeshFace::textures; null while the face has no chart.
    std::vector<QelMemoryPtr<uint32_t[]>> corners;
};

// The box around a face in the plane of its chart.
struct QelUVFaceRect {
    uint32_t face;
    size_t firstCorner; // in QelUVChart::corners
    QelVector2 min = {1e12f, 1e12f};
    QelVector2 max = {-1e12f, -1e12f};
};

struct QelUVChart {
    int32_t material = 0;
    // The plane that the chart is projected onto.
    QelVector3 normal = {0, 1, 0};
    QelVector3 origin = {};
    QelVector3 firstAxis = {};
    QelVector3 secondAxis = {};

    std::vector<QelUVFaceRect> faces;
    std::vector<QelVector2> corners;       // of all faces, flattened
    std::map<uint32_t, uint32_t> vertices; // of the mesh, each with its texture coordinate

    // The chart's own texture coordinates, and the rectangle around them.
    uint32_t firstTexCoord = 0;
    uint32_t endTexCoord = 0;
    float minU = 1e6f;
    float minV = 1e6f;
    float width = 0;
    float height = 0;

    // Room for the overlap test.
    std::vector<uint32_t> nearby;
    std::vector<QelVector2> outline;
};

// The flattened position of a surface point: in the direction seen on the plane, but at its
// distance in space. That way bent parts don't shrink.
QelVector2 QelUVChartProject(const QelUVChart& chart, const QelVector3& point);

// Starts an empty chart with the face and adds neighbours while their normals stay close to the
// first one. `threshold` is the cosine of the largest angle. The quadtree must be empty. Throws
// qel_exception or std::bad_alloc without memory.
void QelUVChartGrow(QelUVChart* chart, QelUVLayout* layout, uint32_t face, float threshold,
                    QelLooseGeomElementQuadtree* quadtree);

// Whether the face would overlap others of the chart. Faces may touch. Outlines are treated as
// convex.
bool QelUVChartFaceOverlaps(QelUVChart* chart, const QelMesh& mesh, uint32_t face,
                            const QelLooseGeomElementQuadtree& quadtree);

// Flattens the chart with its longer side along u. The layout must have its range of texture
// coordinates.
void QelUVChartFinalize(QelUVChart* chart, QelUVLayout* layout);
