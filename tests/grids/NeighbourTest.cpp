/*
 * Checks the neighbour lookups of 2D and 3D trees against plain geometry. CubeOf climbs from a
 * node to its root cell and works out the node's cube; NodeAt descends from a root cell to a given
 * point. Together they give an answer that doesn't use the lookup under test. The trees are
 * refined with fixed seeds, so a failure repeats on the next run with the same standard library.
 * The later tests turn to the eight cells around a point and to the bytes that name one of them or
 * its child.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "grids/tree/TreeArray2D.h"
#include "grids/tree/TreeArray3D.h"

namespace {

using namespace GRZ;

// A node's cube in grid coordinates, found by climbing.
struct Cube {
    std::array<double, 3> centre;
    double side;
};

template <typename Tree>
Cube CubeOf(const Tree& tree, TreeNodeId node) {
    if (tree.IsRoot(node)) {
        const auto [x, y, z] = tree.GetRootGrid().RootCellCoords(node);
        return {{x + 0.5, y + 0.5, z + 0.5}, 1};
    }
    Cube cube = CubeOf(tree, tree.ParentOf(node));
    cube.side /= 2;
    for (uint32_t axis = 0; axis < Tree::kAxes; ++axis)
        cube.centre[axis] += (tree.OctantOf(node) >> axis & 1 ? 0.5 : -0.5) * cube.side;
    return cube;
}

// The node at that point, no smaller than `side`; kNoNode outside the grid.
template <typename Tree>
TreeNodeId NodeAt(const Tree& tree, const std::array<double, 3>& point, double side) {
    // The bounds take in the border cells. The border is cast before it is negated, so the minus
    // works on a double.
    const RootGridRecord& grid = tree.GetRootGrid();
    for (int axis = 0; axis < 3; ++axis)
        if (point[axis] < -double(grid.border[axis]) ||
            point[axis] > grid.rootCells[axis] + double(grid.border[axis]))
            return kNoNode;
    TreeNodeId node =
        tree.RootCellId(std::floor(point[0]), std::floor(point[1]), std::floor(point[2]));
    // Stops at a leaf or once the cube is as small as `side`, so the result is a node of the same
    // size where there is one and otherwise the larger leaf that covers the point. The callers
    // pass centres of cells of that size, which never lie on a dividing plane of a larger cube, so
    // the strict comparison below has no ties.
    for (Cube cube = CubeOf(tree, node); !tree.IsLeaf(node) && cube.side > side;
         cube = CubeOf(tree, node)) {
        uint32_t octant = 0;
        for (uint32_t axis = 0; axis < Tree::kAxes; ++axis)
            octant |= (point[axis] > cube.centre[axis]) << axis;
        node = tree.ChildOf(node, octant);
    }
    return node;
}

template <typename Tree>
class FaceNeighbour : public testing::Test {};
using Trees = testing::Types<TreeArray2D, TreeArray3D>;
TYPED_TEST_SUITE(FaceNeighbour, Trees);

// Directions come in pairs for each axis: direction / 2 is the axis and an odd direction goes up,
// so 3 is +y. A 2D tree has four of them, a 3D tree six.
TYPED_TEST(FaceNeighbour, IsTheNodeAcrossTheFace) {
    constexpr uint32_t kAxes = TypeParam::kAxes;
    TypeParam tree;
    // A run that doesn't begin at a multiple of the block size: the origin's id is odd.
    ASSERT_TRUE(tree.LayoutRootGrid({3, 2, kAxes - 1}, {1, 1, kAxes - 2}));
    std::mt19937 random(1);
    TraversalState at;
    // `true` takes in the border cells. A node is divided before NextNode moves on, so its
    // children can be divided in turn. With one node in three divided into eight, a 3D tree would
    // on average keep growing, so the level test has to end it: nothing gets deeper than level 6.
    for (tree.StartTraversal(&at, true); at.current != kNoNode; tree.NextNode(&at, true))
        if (tree.LevelOf(at.current) < 6 && random() % 3 == 0) tree.Subdivide(at.current);

    int coarser = 0, outside = 0, nodes = 0;
    for (tree.StartTraversal(&at, true); at.current != kNoNode; tree.NextNode(&at, true)) {
        const Cube cube = CubeOf(tree, at.current);
        for (uint32_t direction = 0; direction < 2 * kAxes; ++direction) {
            // One side length from the centre is the centre of the equally large cell across the
            // face.
            std::array<double, 3> point = cube.centre;
            point[direction / 2] += direction % 2 ? cube.side : -cube.side;
            const TreeNodeId expected = NodeAt(tree, point, cube.side);
            const TreeNodeId neighbour = tree.FaceNeighbour(at.current, direction);
            ASSERT_EQ(neighbour, expected) << at.current << " in direction " << direction;
            outside += neighbour == kNoNode;
            coarser += neighbour != kNoNode && tree.LevelOf(neighbour) < tree.LevelOf(at.current);
            // Counts pairs of node and direction, not nodes. The three counters make sure that the
            // random tree really offered the rare cases.
            ++nodes;
        }
        // One past the last direction, 4 in 2D and 6 in 3D, has no neighbour.
        EXPECT_EQ(tree.FaceNeighbour(at.current, 2 * kAxes), kNoNode);
    }
    EXPECT_GT(outside, 10);
    EXPECT_GT(coarser, 10);
    EXPECT_GT(nodes, 500);
}

TYPED_TEST(FaceNeighbour, DecidesTheBalance) {
    constexpr uint32_t kAxes = TypeParam::kAxes;
    TypeParam tree;
    ASSERT_TRUE(tree.LayoutRootGrid({1, 2, 1}, {1, 1, kAxes - 2}));
    const TreeNodeId upper = tree.RootCellId(0, 1);
    ASSERT_TRUE(tree.Subdivide(upper));
    EXPECT_TRUE(tree.IsBalanced());
    // The first child lies at the low end of y and so touches the lower cell: level 2 now meets a
    // leaf of level 0.
    ASSERT_TRUE(tree.Subdivide(tree.ChildOf(upper)));
    EXPECT_FALSE(tree.IsBalanced()) << "the lower cell is a leaf next to grandchildren";
    ASSERT_TRUE(tree.Subdivide(tree.RootCellId(0, 0)));
    // The first child also touches the border cell at x = -1, which is still an undivided root
    // cell. The tree counts as balanced all the same, so leaves in the border don't spoil the
    // balance.
    EXPECT_TRUE(tree.IsBalanced());
}

// Between two sizes of cells: every leaf's neighbourhood must surround the point, in cells of one
// size, and the point must not move.
TEST(DualCell, SurroundsThePoint) {
    TreeArray3D tree;
    ASSERT_TRUE(tree.LayoutRootGrid({4, 3, 3}, {1, 1, 1}));
    std::mt19937 random(2);
    TraversalState at;
    // Only root cells are divided, so leaves have side 1 or 0.5 and a neighbourhood has two sizes
    // to choose from.
    for (tree.StartTraversal(&at, true); at.current != kNoNode; tree.NextNode(&at, true))
        if (tree.IsRoot(at.current) && random() % 2) tree.Subdivide(at.current);

    std::uniform_real_distribution<float> inCell(-0.5f, 0.5f);
    int aroundParent = 0;
    for (tree.StartTraversal(&at, false); at.current != kNoNode; tree.NextNode(&at, false)) {
        if (!tree.IsLeaf(at.current)) continue;
        const Cube leaf = CubeOf(tree, at.current);
        // Measured from the leaf's centre in units of its side. The call rewrites `inside` so that
        // it is measured from the centre of ids[0], in units of that cell's side.
        const QelVector3 offset = {inCell(random), inCell(random), inCell(random)};
        QelVector3 inside = offset;
        TreeNodeId ids[8];
        const int32_t code = tree.DualCellNeighbourhood(at.current, ids, &inside);

        const Cube base = CubeOf(tree, ids[0]);
        // A leaf of side 0.5 beside an undivided cell has no neighbour of its own size there, so
        // the cells have side 1. For a leaf centred at 0.75 and an offset of 0.2 the point is
        // 0.85; seen from the parent's centre 0.5 that is 0.35.
        aroundParent += base.side > leaf.side;
        for (int axis = 0; axis < 3; ++axis) {
            EXPECT_GE(inside[axis], 0);
            EXPECT_LT(inside[axis], 1);
            EXPECT_NEAR(base.centre[axis] + inside[axis] * base.side,
                        leaf.centre[axis] + offset[axis] * leaf.side, 1e-6);
        }
        for (int k = 0; k < 8; ++k) {
            const Cube cell = CubeOf(tree, ids[k]);
            EXPECT_EQ(cell.side, base.side);
            // Bit 0 of k steps along x, bit 1 along y and bit 2 along z, so ids[0] is the lowest
            // corner. Bit k of the code tells whether that cell has children.
            for (int axis = 0; axis < 3; ++axis)
                EXPECT_EQ(cell.centre[axis], base.centre[axis] + (k >> axis & 1) * base.side);
            EXPECT_EQ(code >> k & 1, !tree.IsLeaf(ids[k]));
        }
    }
    EXPECT_GT(aroundParent, 20);
}

TEST(DualCell, TheNodeStandsInForWhatIsOutside) {
    TreeArray3D tree;
    ASSERT_TRUE(tree.LayoutRootGrid({2, 2, 2}, {0, 0, 0}));
    const TreeNodeId node = tree.RootCellId(0, 1, 0);
    QelVector3 offset = {-0.25f, -0.25f, 0.25f};
    TreeNodeId ids[8];
    tree.DualCellNeighbourhood(node, ids, &offset);
    // The step along x leaves the grid and comes back to the node, the one along y goes on.
    EXPECT_EQ(ids[0], tree.RootCellId(0, 0, 0));
    EXPECT_EQ(ids[3], tree.RootCellId(1, 1, 0));
    // The coordinate shifts by one cell even though the base stayed where it was along x: -0.25 +
    // 1 = 0.75.
    EXPECT_EQ(offset.x, 0.75f);

    offset = {0.25f, -0.25f, -0.25f}; // along z the grid ends: the base is the node itself again
    tree.DualCellNeighbourhood(node, ids, &offset);
    // The steps go in the order x, y, z. The one along y has already reached (0, 0, 0) when the
    // one along z fails, and the fallback is the node at (0, 1, 0), not the cell reached so far.
    EXPECT_EQ(ids[0], node);
    EXPECT_EQ(ids[2], node) << "nothing above it along y";
}

TEST(DualCell, StencilBytesNameEntriesOrTheirChildren) {
    TreeArray3D tree;
    ASSERT_TRUE(tree.LayoutRootGrid({2, 2, 1}, {0, 0, 0}));
    // Counts on a fresh tree giving its four root cells the ids 0 to 3.
    const TreeNodeId ids[8] = {0, 1, 2, 3};
    ASSERT_TRUE(tree.Subdivide(3));
    EXPECT_EQ(tree.StencilEntryId(0x0B, ids), 3u);
    EXPECT_EQ(tree.StencilEntryId(0x4B, ids), tree.ChildOf(3, 1));
    // The map applies to both parts of the byte. 0x4A names entry 2 and child 1, which become
    // entry 3 and child 0; 0x4B above names entry 3 and child 1 directly.
    const uint8_t mirrored[8] = {1, 0, 3, 2, 5, 4, 7, 6};
    EXPECT_EQ(tree.StencilEntryIdMapped(0x4A, ids, mirrored), tree.ChildOf(3, 0));
}

} // namespace
