// A chart is a part of a mesh that can be laid flat without covering itself: connected faces of one
// material that point roughly the same way.
#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "base/QelMemory.h"
#include "grids/loose/QelLooseGeomElementQuadtree.h"
#include "records/QelMesh.h"

// The texture coordinates that a mesh is about to get. The mesh itself stays as it is until they
// are complete.
struct QelUVLayout {
    explicit QelUVLayout(const QelMesh& source) : mesh(source), corners(source.faces) {}

    const QelMesh& mesh;
    std::vector<QelVector2> texCoords;
    // What becomes QelMeshFace::textures; null while the face belongs to no chart.
    std::vector<QelMemoryPtr<uint32_t[]>> corners;
};

// The box around a face in the plane of its chart.
struct QelUVFaceRect {
    uint32_t face;
    QelVector2 min = {1e12f, 1e12f};
    QelVector2 max = {-1e12f, -1e12f};
};

struct QelUVChart {
    int32_t material = 0;
    // The plane that the chart is laid on.
    QelVector3 normal = {0, 1, 0};
    QelVector3 origin = {};
    QelVector3 firstAxis = {};
    QelVector3 secondAxis = {};

    std::vector<QelUVFaceRect> faces;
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
    std::vector<QelVector2> otherOutline;
};

// Where a point of the surface comes to lie: in the direction that the plane sees it in, and as far
// from the origin as it is in space. That keeps bent parts from shrinking.
QelVector2 QelUVChartProject(const QelUVChart& chart, const QelVector3& point);

// Starts an empty chart with the face and adds neighbours for as long as their normals stay close
// to the first one. `threshold` is the cosine of the largest angle. The quadtree must be empty.
// Throws qel_exception or std::bad_alloc without memory.
void QelUVChartGrow(QelUVChart* chart, QelUVLayout* layout, uint32_t face, float threshold,
                    QelLooseGeomElementQuadtree* quadtree);

// Whether the face would cover others of the chart. Faces may touch. Outlines count as convex.
bool QelUVChartFaceOverlaps(QelUVChart* chart, const QelMesh& mesh, uint32_t face,
                            const QelLooseGeomElementQuadtree& quadtree);

// Lays the chart flat, its longer side along u. Its range of texture coordinates must be set and
// exist in the layout.
void QelUVChartFinalize(QelUVChart* chart, QelUVLayout* layout);
