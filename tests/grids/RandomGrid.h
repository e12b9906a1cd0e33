/*
 * Builds a repeatable 3D grid with cells of several sizes for the surface tests. The constructor
 * picks leaves at random and refines them, dividing larger neighbours first; the visiting
 * functions walk the tree from the root cells down and let a test give each visited node a value
 * from its centre.
 */
#pragma once

#include <random>
#include <vector>

#include "grids/QelGrid3DGeom.h"

// A 4 x 4 x 4 grid, refined at random so that neighbours differ by at most one level.
class RandomGrid : public QelGrid3DGeom {
public:
    explicit RandomGrid(uint32_t seed, int subdivisions = 60) {
        SetupFromFrame();
        std::mt19937 random(seed);
        for (int i = 0; i < subdivisions; ++i) {
            std::vector<GRZ::TreeNodeId> leaves;
            ForEachNode([&](GRZ::TreeNodeId node, const QelVector3&, float) {
                // Leaves are gathered first and divided afterwards, since the walk would go on
                // into children made on the way. The limit keeps the tree at level 4 or above. The
                // list can't run empty with the counts in use: it starts with 216 root cells, and
                // a round shortens it by one at most.
                if (IsLeaf(node) && LevelOf(node) < 4) leaves.push_back(node);
            });
            Refine(leaves[random() % leaves.size()]);
        }
    }

    // Visits inner nodes too, with the centre in grid coordinates.
    template <typename Visit>
    void ForEachNode(const Visit& visit) {
        // The walk covers the root cells and one ring of border around them. The casts keep the
        // bounds signed, as the counters start at -1.
        const GRZ::RootGridRecord root = GetRootGrid();
        for (int z = -1; z < int(root.rootCells[2]) + 1; ++z)
            for (int y = -1; y < int(root.rootCells[1]) + 1; ++y)
                for (int x = -1; x < int(root.rootCells[0]) + 1; ++x)
                    VisitBelow(RootCellId(x, y, z), {x + 0.5f, y + 0.5f, z + 0.5f}, 1, visit);
    }

    template <typename Function>
    void Fill(const Function& f) {
        ForEachNode([&](GRZ::TreeNodeId node, const QelVector3& centre, float) {
            Value(node) = f(centre);
        });
    }

private:
    // Larger neighbours go first, across edges and corners too.
    void Refine(GRZ::TreeNodeId node) {
        if (!IsLeaf(node)) return;
        const uint32_t level = LevelOf(node);
        for (int dz = -1; dz <= 1; ++dz)
            for (int dy = -1; dy <= 1; ++dy)
                for (int dx = -1; dx <= 1; ++dx) {
                    const GRZ::FieldPoint at =
                        GRZ::LocateLeafAtOffset(*this, {node, {float(dx), float(dy), float(dz)}});
                    if (LevelOf(at.node) < level) Refine(at.node);
                }
        Subdivide(node);
    }

    template <typename Visit>
    void VisitBelow(GRZ::TreeNodeId node, const QelVector3& centre, float size,
                    const Visit& visit) {
        visit(node, centre, size);
        if (IsLeaf(node)) return;
        // A child's centre lies a quarter of the parent's size away: 0.5 becomes 0.25 or 0.75 in a
        // root cell at 0.
        for (uint32_t k = 0; k < 8; ++k)
            VisitBelow(
                ChildOf(node, k),
                {centre.x + (k & 1 ? size : -size) / 4, centre.y + (k & 2 ? size : -size) / 4,
                 centre.z + (k & 4 ? size : -size) / 4},
                size / 2, visit);
    }
};
