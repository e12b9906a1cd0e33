// Lays triangles over the places where a field passes a value.
//
// Each leaf is a sample at its centre. The surface is built over the dual cubes of the grid; its
// vertices lie between the centres of leaves that share a face. Each vertex is made once, by the
// leaf at the lower end, and found again among that leaf's few.
#pragma once

#include <vector>

#include "grids/QelGrid3D.h"

namespace GRZ {

struct IndexedSurface {
    std::vector<QelVector3> vertices;
    std::vector<uint32_t> triangles; // three indices each
};

// What happens where the surface meets the edge of the grid's interior.
enum class SurfaceEdge {
    kOpen,           // it ends there
    kAsStored,       // it goes on into the border ring as that is filled
    kClosedConstant, // the ring is filled first, see FieldBorder.h
    kClosedLinear,
};

class DualMarchingCubes {
public:
    // `origin` and `scale` place the centre of interior root cell (i, j, k) at origin + (i, j, k) *
    // scale. Writes flags of the grid's leaves, and values of the border ring when that is filled.
    DualMarchingCubes(QelGrid3D* grid, float* values, SurfaceEdge edge, const QelVector3& origin,
                      const QelVector3& scale);

    // Appends the surface on which the field has this value. Triangles turn counter-clockwise when
    // seen from where the field is above it.
    void Extract(float isoValue, IndexedSurface* surface);

private:
    // The vertices that a leaf has made.
    struct VertexRun {
        uint32_t first = 0, count = 0;
    };

    template <typename Visit>
    void ForEachLeaf(const Visit& visit) const;
    template <typename Visit>
    void VisitLeavesBelow(TreeNodeId node, const QelVector3& centre, float size,
                          const Visit& visit) const;
    bool TouchesInterior(const QelVector3& centre, float size) const;

    bool IsActive(TreeNodeId leaf) const { return fGrid->FlagsRef(leaf).activeCorner; }
    bool Crosses(TreeNodeId a, TreeNodeId b, float isoValue) const;
    QelVector3 Crossing(TreeNodeId lower, TreeNodeId upper, float isoValue) const;
    void MakeVertices(TreeNodeId leaf, float isoValue, IndexedSurface* surface);
    int64_t FindVertex(TreeNodeId lower, TreeNodeId upper, float isoValue,
                       const IndexedSurface& surface) const;
    void MakeTriangles(const std::array<TreeNodeId, 8>& cube, float isoValue,
                       IndexedSurface* surface) const;

    QelGrid3D* const fGrid;
    float* const fValues;
    std::vector<QelVector3> fCentres; // by node, as the following
    std::vector<VertexRun> fVertexRuns;
};

} // namespace GRZ
