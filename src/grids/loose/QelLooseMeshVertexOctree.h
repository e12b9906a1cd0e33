#pragma once

#include <span>

#include "grids/loose/QelLooseOctree.h"

// Finds the vertices near a point: Find() appends their indices.
class QelLooseMeshVertexOctree : public QelLooseOctree {
public:
    explicit QelLooseMeshVertexOctree(float looseness = 0) : QelLooseOctree(looseness) {}

    // Replaces the contents of the octree. With a transform, the octree works in the target space.
    // Vertices that aren't finite are left out. False without memory; vertices are then missing.
    //
    // Only VertexDistance2() reads the vertices again.
    bool BuildFromVertices(std::span<const QelVector3> vertices, uint32_t maxLevel,
                           const QelMatrix* transform = nullptr);

    // The squared distance of a transformed vertex from a point.
    float VertexDistance2(uint32_t vertex, const QelVector3& point) const;

private:
    QelVector3 Transformed(const QelVector3& vertex) const;
    GRZ::QelGridFrame3D FrameForVertices(uint32_t maxLevel) const;

    std::span<const QelVector3> fVertices;
    QelSSEMatrix fTransform = QelSSEMatrix::Identity();
};
