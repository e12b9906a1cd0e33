/*
 * Tests the tree itself: laying out root cells with a border, dividing nodes and removing their
 * children, flags, traversals, and what happens at the limits. A root grid has to be laid out
 * before nodes can be divided, and the tree takes its cells and blocks of children from one pool,
 * so several tests compare ids to see that freed ones return. The flags of a node are stored
 * beside the links that they describe, and some tests change the two separately.
 */
#include <gtest/gtest.h>

#include "grids/QelGrid2D.h"
#include "grids/QelGrid3D.h"
#include "tests/grids/FailingMemory.h"

namespace {

using namespace GRZ;

// Takes in border cells and inner nodes as well as leaves.
std::vector<TreeNodeId> AllNodes(const TreeArray3D& tree) {
    std::vector<TreeNodeId> nodes;
    TraversalState at;
    for (tree.StartTraversal(&at, true); at.current != kNoNode; tree.NextNode(&at, true))
        nodes.push_back(at.current);
    return nodes;
}

TEST(TreeArray, SurroundsTheRootCellsWithABorder) {
    TreeArray3D tree;
    ASSERT_TRUE(tree.LayoutRootGrid({4, 4, 4}, {1, 1, 1}));
    int outside = 0;
    const std::vector<TreeNodeId> cells = AllNodes(tree);
    for (TreeNodeId cell : cells) {
        // Coordinates are relative to the first cell inside, so border cells have -1 or 4 here.
        const auto [x, y, z] = tree.GetRootGrid().RootCellCoords(cell);
        EXPECT_EQ(tree.RootCellId(x, y, z), cell);
        EXPECT_TRUE(tree.FlagsRef(cell).root);
        EXPECT_TRUE(tree.FlagsRef(cell).leaf);
        const bool inside = x >= 0 && y >= 0 && z >= 0 && x < 4 && y < 4 && z < 4;
        EXPECT_EQ(tree.FlagsRef(cell).outside, !inside);
        outside += !inside;
    }
    // Six cells along each axis make 216, of which 4 x 4 x 4 = 64 are inside and 152 in the
    // border.
    EXPECT_EQ(cells.size(), 216u);
    EXPECT_EQ(outside, 152);
    // Ids start at the lowest corner of the border, not at the origin.
    EXPECT_EQ(tree.RootCellId(-1, -1, -1), tree.GetRootGrid().firstId);
}

TEST(TreeArray, ChildrenInheritAndGoAway) {
    TreeArray3D tree;
    ASSERT_TRUE(tree.LayoutRootGrid({2, 2, 2}, {1, 1, 1}));
    // A border cell, so that its descendants have the outside flag to inherit.
    const TreeNodeId cell = tree.RootCellId(-1, 0, 0);
    ASSERT_TRUE(tree.Subdivide(cell));
    const TreeNodeId block = tree.ChildOf(cell);
    EXPECT_FALSE(tree.Subdivide(cell)) << "its children would be lost";
    EXPECT_EQ(tree.ChildOf(cell), block);
    EXPECT_EQ(block % 8, 0u);
    for (uint32_t k = 0; k < 8; ++k) {
        EXPECT_EQ(tree.ParentOf(block + k), cell);
        ASSERT_TRUE(tree.Subdivide(block + k));
        EXPECT_EQ(tree.LevelOf(tree.ChildOf(block + k)), 2u);
        EXPECT_TRUE(tree.FlagsRef(tree.ChildOf(block + k, 7)).outside);
    }
    tree.FlagRootsAndLeaves();
    EXPECT_FALSE(tree.FlagsRef(cell).leaf);
    EXPECT_TRUE(tree.FlagsRef(cell).root);
    EXPECT_TRUE(tree.FlagsRef(tree.ChildOf(block)).leaf);
    EXPECT_FALSE(tree.IsShallow(cell));

    // Gives back the cell's own block and those of its eight children. The pool hands out the
    // block freed last, so getting the same one again shows that the children's blocks went first.
    tree.RemoveChildren(cell);
    EXPECT_TRUE(tree.IsLeaf(cell));
    ASSERT_TRUE(tree.Subdivide(cell));
    EXPECT_EQ(tree.ChildOf(cell), block) << "all nine blocks came back, this one last";
}

TEST(TreeArray, NodesCanBeMarkedByHand) {
    TreeArray3D tree;
    ASSERT_TRUE(tree.LayoutRootGrid({2, 1, 1}, {1, 1, 1}));
    const TreeNodeId cell = tree.RootCellId(0, 0, 0), border = tree.RootCellId(-1, 0, 0);
    tree.ClearRootFlag(cell);
    EXPECT_FALSE(tree.FlagsRef(cell).root);
    EXPECT_TRUE(tree.IsRoot(cell)) << "the flag is only a note";

    // The steps of Subdivide by hand: take a block, link it to the parent, then fill in the parent
    // links, levels and flags of the eight children.
    const TreeNodeId block = tree.GetNodePool()->AllocBlock();
    tree.Child0Ref(border) = block;
    tree.InitChildBlock(block, border);
    EXPECT_EQ(tree.ParentOf(block + 7), border);
    // Level 1 in the low byte and 0x100 for outside, inherited from the border cell.
    EXPECT_EQ(tree.FlagsRef(block + 7).LevelAndOutside(), 0x101u);
    EXPECT_EQ(tree.FaceNeighbour(border, 1), cell);
    // The border cell has children now, but the lookup returns the node of equal size, not one of
    // them.
    EXPECT_EQ(tree.FaceNeighbour(cell, 0), border);
    EXPECT_FALSE(tree.IsValidId(tree.FaceNeighbour(border, 0)));
}

TEST(TreeArray, TraversalsKnowWhereEachRangeBegins) {
    TreeArray3D tree;
    ASSERT_TRUE(tree.LayoutRootGrid({2, 2, 2}, {1, 1, 1}));
    const TreeNodeId origin = tree.RootCellId(0, 0, 0), last = tree.RootCellId(1, 1, 1);
    ASSERT_TRUE(tree.Subdivide(origin));
    ASSERT_TRUE(tree.Subdivide(last));
    // Comes after the last division, as the ranges are to include the new children.
    tree.BuildTraversals();
    const struct {
        TraversalRange range;
        TreeNodeId first, last;
    } cases[] = {
        {kInteriorLeaves, tree.ChildOf(origin), tree.ChildOf(last, 7)},
        {kInteriorNodes, origin, tree.ChildOf(last, 7)},
        {kAllLeaves, tree.RootCellId(-1, -1, -1), tree.RootCellId(2, 2, 2)},
        {kAllNodes, tree.RootCellId(-1, -1, -1), tree.RootCellId(2, 2, 2)},
    };
    for (const auto& expected : cases) {
        EXPECT_EQ(tree.GetTraversal(expected.range).current, expected.first) << expected.range;
        EXPECT_EQ(tree.GetTraversal(expected.range).end, expected.last) << expected.range;
    }
}

TEST(TreeArray, TagsInteriorLeaves) {
    TreeArray3D tree;
    TreeDataPool<float, 8> tags(tree.GetPoolManager());
    tree.TagInteriorLeaves(&tags); // nothing there yet
    EXPECT_EQ(tree.GetTraversal(kAllNodes).current, kNoNode);

    ASSERT_TRUE(tree.LayoutRootGrid({2, 2, 2}, {1, 1, 1}));
    const TreeNodeId parent = tree.RootCellId(1, 0, 1);
    ASSERT_TRUE(tree.Subdivide(parent));
    for (TreeNodeId node : AllNodes(tree))
        tags[node] = 9;
    tree.TagInteriorLeaves(&tags);
    // Leaves inside become 1 and inner nodes inside become 0, while the border keeps the 9 it had.
    for (TreeNodeId node : AllNodes(tree))
        EXPECT_EQ(tags[node], tree.FlagsRef(node).outside ? 9 : node == parent ? 0 : 1) << node;
}

TEST(TreeArray, ANewLayoutReturnsTheOldCells) {
    TreeArray2D tree;
    // 32 x 32 = 1,024 cells with the border. The next layout needs 33 x 33 = 1,089 and can begin
    // at the same id only if the old cells are freed before the new run is sought.
    ASSERT_TRUE(tree.LayoutRootGrid({30, 30, 1}, {1, 1, 0}));
    const TreeNodeId first = tree.GetRootGrid().firstId;
    ASSERT_TRUE(tree.Subdivide(tree.RootCellId(0, 0)));
    ASSERT_TRUE(tree.LayoutRootGrid({31, 31, 1}, {1, 1, 0}));
    EXPECT_EQ(tree.GetRootGrid().firstId, first);
    EXPECT_EQ(tree.GetRootGrid().totalCount, 33u * 33);
    // The children of the old cell don't carry over to the new one.
    EXPECT_TRUE(tree.IsRootCellLeaf(0, 0));
}

TEST(TreeArray, StopsAtTheDeepestLevelAndWithoutMemory) {
    TreeArray2D tree;
    const CellCounts border = {0, 0, 0};
    // 70,000 x 70,000 is 4.9 billion. In 32 bits the product would wrap to 605,032,704, which
    // looks like a possible size.
    EXPECT_FALSE(tree.LayoutRootGrid({70'000, 70'000, 1}, border)) << "more than there are ids";
    EXPECT_FALSE(tree.LayoutRootGrid({0, 4, 1}, border));
    {
        const NoTreeMemory noMemory;
        EXPECT_FALSE(tree.LayoutRootGrid({1, 1, 1}, border));
        EXPECT_FALSE(tree.HasRootGrid());
    }
    ASSERT_TRUE(tree.LayoutRootGrid({1, 1, 1}, border));
    TreeNodeId node = tree.RootCellId(0, 0);
    // Follows the last child of each block down until the tree refuses. Level 255 is the deepest,
    // and the refused node stays a leaf.
    while (tree.Subdivide(node))
        node = tree.ChildOf(node, 3);
    EXPECT_EQ(tree.LevelOf(node), 255u);
    EXPECT_TRUE(tree.IsLeaf(node));

    // Uses up the blocks that are there.
    const NoTreeMemory noMemory;
    TraversalState at;
    // Goes on past nodes at level 255, nodes with children and leaves that could be divided, so it
    // stops at the first leaf for which no block is left. The level is tested first, because a
    // refusal at level 255 says nothing about memory.
    for (tree.StartTraversal(&at, false);
         tree.LevelOf(at.current) == 255 || !tree.IsLeaf(at.current) || tree.Subdivide(at.current);)
        tree.NextNode(&at, false);
    EXPECT_TRUE(tree.IsLeaf(at.current));
    EXPECT_LT(tree.LevelOf(at.current), 255u);
}

} // namespace
