// Builds triangles where a field passes a value.
//
// Each leaf is a sample at its centre. The surface is built from the dual cubes of the grid; its
// vertices are between the centres of leaves that share a face. Each vertex is made once and stored
// with the lower of the two leaves.
#pragma once

#include <vector>

#include "grids/QelGrid3D.h"

namespace GRZ {

struct IndexedSurface {
    std::vector<QelVector3> vertices;
    std::vector<uint32_t> triangles; // three indices each

    // The vertices as plain numbers, `stride` for each; those beyond x, y and z are 0.
    std::vector<float> CopyVertices(int stride) const;
};

// What happens at the edge of the grid's interior.
enum class SurfaceEdge {
    kOpen,           // it ends there
    kAsStored,       // it goes on into the border ring as that is filled
    kClosedConstant, // the ring is filled first, see FieldBorder.h
    kClosedLinear,
};

class DualMarchingCubes {
public:
    // The centre of interior root cell (i, j, k) is at origin + (i, j, k) * scale. Changes flags of
    // the grid's leaves, and the border ring's values if that is filled.
    DualMarchingCubes(QelGrid3D* grid, float* values, SurfaceEdge edge, const QelVector3& origin,
                      const QelVector3& scale);

    // Appends the surface on which the field has this value. Triangles are counter-clockwise seen
    // from the higher side.
    void Extract(float isoValue, IndexedSurface* surface);

private:
    // A vertex of the surface, identified by the leaves on both sides.
    struct Segment {
        TreeNodeId lower, upper;
        uint32_t vertex; // an earlier one where the lower leaf has one in the same place
    };

    template <typename Visit>
    void ForEachLeaf(const Visit& visit) const;
    template <typename Visit>
    void VisitLeavesBelow(TreeNodeId node, const Visit& visit) const;
    bool TouchesInterior(TreeNodeId leaf) const;
    QelVector3 CentreOf(TreeNodeId leaf) const;

    bool IsActive(TreeNodeId leaf) const { return fGrid->FlagsRef(leaf).activeCorner; }
    std::vector<uint8_t> FindCellsFarFromSurface(float isoValue) const; // by root cell
    QelVector3 Crossing(TreeNodeId lower, TreeNodeId upper, float isoValue) const;
    void MakeVertices(TreeNodeId leaf, float isoValue, IndexedSurface* surface);
    int64_t FindVertex(TreeNodeId lower, TreeNodeId upper) const;
    void MakeTriangles(const std::array<TreeNodeId, 8>& cube, float isoValue,
                       IndexedSurface* surface) const;

    QelGrid3D* const fGrid;
    float* const fValues;
    const QelVector3 fOrigin, fScale;
    std::vector<Segment> fSegments;       // those of one lower leaf stand together
    std::vector<uint32_t> fFirstSegments; // by node; of any other leaf where it has none
};

} // namespace GRZ
