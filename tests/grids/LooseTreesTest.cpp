/*
 * Checks the loose quadtree for boxes and the loose octree for points and vertices. A query may
 * return more ids than asked for but must not miss one, so the tests compare with a brute-force
 * search in one direction and merely limit the total number of results. Elements kept at the root
 * are returned by each query, and a query far away therefore reveals what lies there. Further
 * tests take memory away for a while and check that the elements inserted before are still found.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

#include "grids/loose/QelLooseGeomElementQuadtree.h"
#include "grids/loose/QelLooseMeshVertexOctree.h"
#include "tests/grids/FailingMemory.h"

namespace {

bool Contains(const std::vector<uint32_t>& ids, uint32_t id) {
    return std::find(ids.begin(), ids.end(), id) != ids.end();
}

// ---- Boxes in the plane

struct Box {
    QelVector2 min, max;
};

// The tree takes a centre and full side lengths, so the box from (-1, -1) to (1, 1) is passed as
// (0, 0) and (2, 2).
std::vector<uint32_t> Query(const QelLooseGeomElementQuadtree& tree, const Box& box) {
    std::vector<uint32_t> ids;
    tree.Query({(box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2},
               {box.max.x - box.min.x, box.max.y - box.min.y}, &ids);
    return ids;
}

// The square is centred on the origin: an extent of 10 covers -5 to 5.
GRZ::QelGridFrame2D SquareFrame(float extent, uint32_t maxLevel) {
    GRZ::QelGridFrame2D frame;
    frame.SetFrame({extent, extent}, {0, 0}, maxLevel, 1, 1, 1);
    return frame;
}

TEST(LooseQuadtree, FindsEveryBoxThatOverlaps) {
    QelLooseGeomElementQuadtree tree;
    ASSERT_TRUE(tree.InitFromFrame(SquareFrame(10, 10)));
    std::mt19937 random(1);
    std::uniform_real_distribution<float> place(-6, 6), size(0, 0.4f); // some lie outside the frame
    std::vector<Box> boxes;
    for (uint32_t i = 0; i < 2000; ++i) {
        const QelVector2 min = {place(random), place(random)};
        // Each hundredth box is 7 wide, which makes 20 of the 2000.
        const float longSide = i % 100 ? size(random) : 7; // and some are large
        boxes.push_back({min, {min.x + longSide, min.y + size(random)}});
        ASSERT_TRUE(tree.Insert(i, boxes[i].min, boxes[i].max));
    }
    size_t found = 0;
    for (const Box& a : boxes) {
        const std::vector<uint32_t> ids = Query(tree, a);
        found += ids.size();
        for (uint32_t i = 0; i < boxes.size(); ++i) {
            const Box& b = boxes[i];
            // Boxes that merely touch count as overlapping. Surplus ids are allowed, so only a
            // missing one fails.
            const bool overlap = a.min.x <= b.max.x && b.min.x <= a.max.x && a.min.y <= b.max.y &&
                                 b.min.y <= a.max.y;
            ASSERT_TRUE(!overlap || Contains(ids, i)) << i;
        }
    }
    EXPECT_LT(found, boxes.size() * boxes.size() / 4) << "the tree should spare most tests";
}

TEST(LooseQuadtree, KeepsAtTheRootWhatFitsNowhere) {
    QelLooseGeomElementQuadtree tree;
    EXPECT_FALSE(tree.Insert(0, {0, 0}, {0, 0})) << "no frame yet";
    EXPECT_TRUE(Query(tree, {{0, 0}, {1, 1}}).empty());

    ASSERT_TRUE(tree.InitFromFrame(SquareFrame(2, 3)));
    // The results are checked through the query below: ids 1 and 2 come back from far away because
    // they are at the root, while 3 went into a child and stays out.
    tree.Insert(1, {-1.2f, -0.1f}, {1.2f, 0.1f}); // wider than the frame
    tree.Insert(2, {1.6f, 0}, {1.7f, 0.1f});      // too far outside it
    tree.Insert(3, {-1.1f, -1.1f}, {0.1f, 0.1f}); // reaches over a quarter, but not too far
    const Box farAway = {{50, 50}, {51, 51}};
    EXPECT_EQ(Query(tree, farAway), (std::vector<uint32_t>{2, 1})) << "the last one comes first";

    ASSERT_TRUE(tree.InitFromFrame(SquareFrame(2, 0)));
    EXPECT_TRUE(Query(tree, farAway).empty()) << "a new frame starts over";
    // With a maximum level of 0 even a box without size has to stay at the root, where the distant
    // query finds it.
    tree.Insert(4, {0.1f, 0.1f}, {0.1f, 0.1f});
    EXPECT_EQ(Query(tree, farAway), std::vector<uint32_t>{4}) << "there is no other level";
}

TEST(LooseQuadtree, KeepsItsElementsWithoutMemory) {
    QelLooseGeomElementQuadtree tree;
    ASSERT_TRUE(tree.InitFromFrame(SquareFrame(2, 4)));
    // A lattice of 16 x 16 points from -0.95 to 0.925, inside the frame. For i = 17 both
    // coordinates are 1 / 8 - 0.95 = -0.825. The division i / 16 is meant to drop the remainder.
    const auto corner = [](uint32_t i) {
        return QelVector2{(i % 16) / 8.0f - 0.95f, (i / 16) / 8.0f - 0.95f};
    };
    for (uint32_t i = 0; i < 256; ++i)
        ASSERT_TRUE(tree.Insert(i, corner(i), corner(i)));
    {
        // The inner block ends the shortage before the next insertion. The 256 elements so far
        // have filled the storage, so one more needs a larger block and is turned down.
        const NoElementMemory noMemory;
        EXPECT_FALSE(tree.Insert(256, {0, 0}, {0, 0}));
    }
    ASSERT_TRUE(tree.Insert(257, {0, 0}, {0, 0}));
    std::vector<uint32_t> ids = Query(tree, {{-1, -1}, {1, 1}});
    // The 256 from before and the one inserted after the shortage. The refused id must not have
    // left a trace.
    EXPECT_EQ(ids.size(), 257u);
    EXPECT_FALSE(Contains(ids, 256));

    // Lasts to the end of the test and is destroyed before the tree. The same ids and places are
    // inserted a second time, which the tree accepts; a node that can't be divided simply takes
    // more elements.
    const NoTreeMemory noNodes; // the next elements stay where there is room for them
    for (uint32_t i = 0; i < 256; ++i)
        EXPECT_TRUE(tree.Insert(i, corner(i), corner(i)));
}

// ---- Points in space

std::vector<uint32_t> Find(const QelLooseOctree& tree, const QelVector3& point, float radius) {
    std::vector<uint32_t> ids;
    tree.Find(point, radius, &ids);
    return ids;
}

// Compares the tree with a test of each pair of points. mostFound limits the sum of the results
// over all queries, so a tree that returned everything would fail. An ASSERT in here leaves only
// this function, not the test that calls it.
void ExpectAllNeighbours(const std::vector<QelVector3>& points, float radius, size_t mostFound) {
    QelLooseMeshVertexOctree tree;
    ASSERT_TRUE(tree.BuildFromVertices(points, 16));
    size_t found = 0;
    for (const QelVector3& point : points) {
        const std::vector<uint32_t> ids = Find(tree, point, radius);
        found += ids.size();
        for (uint32_t i = 0; i < points.size(); ++i) {
            // Doubles keep the reference free of float rounding, which matters with coordinates
            // around -3e4 and with a radius of 0, where only equal points are near.
            const double x = double(points[i].x) - point.x, y = double(points[i].y) - point.y,
                         z = double(points[i].z) - point.z;
            const bool near = x * x + y * y + z * z <= double(radius) * radius;
            ASSERT_TRUE(!near || Contains(ids, i)) << i;
        }
    }
    EXPECT_LE(found, mostFound) << "the tree should spare most tests";
}

std::vector<QelVector3> Cloud(const QelVector3& centre, int count) {
    std::mt19937 random(1);
    std::uniform_real_distribution<float> place(-1, 1);
    std::vector<QelVector3> points;
    for (int i = 0; i < count; ++i)
        points.push_back(
            {centre.x + place(random), centre.y + place(random), centre.z + place(random)});
    return points;
}

TEST(LooseOctree, FindsEveryVertexInTheSphere) {
    const std::vector<QelVector3> cloud = Cloud({0, 0, 0}, 2000);
    // Allows 100 ids per query on average, a twentieth of the 2000 points. A sphere of this radius
    // holds about 8 of them.
    ExpectAllNeighbours(cloud, 0.2f, cloud.size() * 100);
    ExpectAllNeighbours(cloud, 1e-7f, cloud.size() * 5);
    // Floats near -3e4 lie about 0.002 apart, so many points share a z, and the tree must not lose
    // any to rounding.
    ExpectAllNeighbours(Cloud({1000, 5, -3e4f}, 1000), 0.05f, 1000 * 50);
}

TEST(LooseOctree, FindsVerticesInTheCornersOfCells) {
    std::vector<QelVector3> lattice; // the extent is 1 / 1.1, so that the cells' sides are 1 / 32
    // Counts through x first, then y, then z: i = 100 is step 1 in x, 2 in y and 1 in z. The last
    // step is 8 / 8.8 = 1 / 1.1.
    for (int i = 0; i < 9 * 9 * 9; ++i)
        lattice.push_back({i % 9 / 8.8f, i / 9 % 9 / 8.8f, i / 81 / 8.8f});
    // A radius of 0 gives no margin: a point on the boundary between cells must be found in
    // whichever of them holds it.
    ExpectAllNeighbours(lattice, 0, lattice.size() * 10);
}

TEST(LooseOctree, CopesWithAnyPositions) {
    constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
    // In order: no vertices, a box without size, coordinates that aren't finite, an extent of 2e38
    // whose square overflows a float, one below the smallest normal float, and more equal points
    // than any division could separate.
    const std::vector<QelVector3> cases[] = {
        {},
        {{1, 2, 3}},
        {{1, 2, 3}, {kNaN, 2, 3}, {1, 2, 3}, {1, -INFINITY, 3}},
        {{1e38f, 0, 0}, {-1e38f, 0, 0}, {1, 2, 3}, {1e38f, 0, 0}},
        {{1e-40f, 0, 0}, {0, 0, 0}},
        std::vector<QelVector3>(20'000, {0.3f, 0.3f, 0.3f}),
    };
    for (const std::vector<QelVector3>& points : cases) {
        QelLooseMeshVertexOctree tree;
        ASSERT_TRUE(tree.BuildFromVertices(points, 16));
        // A vertex is found at its own place exactly when its position is finite. Looking at x and
        // y is enough, as z is finite in each of the cases.
        for (uint32_t i = 0; i < std::min<size_t>(points.size(), 4); ++i)
            EXPECT_EQ(Contains(Find(tree, points[i], 0), i),
                      std::isfinite(points[i].x) && std::isfinite(points[i].y))
                << i << " of " << points.size() << " at " << points[i].x;
        // A query at NaN has no right answer; it has to return, with no more ids than there are
        // vertices.
        EXPECT_LE(Find(tree, {kNaN, 0, 0}, 1).size(), points.size());
    }
}

// Triangle soups repeat each position about six times.
TEST(LooseOctree, DoesNotDivideBetweenEqualVertices) {
    std::vector<QelVector3> points;
    for (const QelVector3& point : Cloud({0, 0, 0}, 5000))
        points.insert(points.end(), 6, point);
    QelLooseMeshVertexOctree tree;
    ASSERT_TRUE(tree.BuildFromVertices(points, 16));
    // There are 30,000 vertices but only 5000 places. Dividing for the sake of equal ones would
    // add nodes down to the last level without separating anything.
    EXPECT_LT(tree.GetPoolManager()->GetNodeCapacity(), 140'000u) << "the first step is enough";
}

TEST(LooseOctree, DividesALeafOfFive) {
    QelLooseOctree tree(0);
    GRZ::QelGridFrame3D frame; // 4 x 4 x 4 cells and 6 levels
    ASSERT_TRUE(tree.InitFromFrame(frame));
    // Four cells along a side are two more halvings below a single root, and 2 + 6 = 8.
    EXPECT_EQ(tree.GetFrame().GetMaxLevel(), 8u);
    const GRZ::TreeNodeId root = tree.RootCellId(0, 0, 0);
    const QelVector3 none = {0, 0, 0};
    // The x are 0.1, 0.3, 0.5 and 0.7, on both sides of the dividing plane at 0.5.
    for (uint32_t i = 0; i < 4; ++i)
        tree.Insert(i, {0.1f + 0.2f * i, 0.1f, 0.1f}, none);
    tree.Insert(4, {0.5f, 0.5f, 0.5f}, {0.1f, 0.1f, 0.1f}); // too wide for any child
    EXPECT_EQ(tree.CountElements(root), 5u);
    EXPECT_TRUE(tree.IsLeaf(root));

    // The sixth element makes the leaf divide. Child 0 gets the x of 0.1, 0.3 and 0.5 and this
    // one, child 1 gets 0.7, and the wide element remains at the root.
    tree.Insert(5, {0.5f, 0.5f, 0.5f}, none); // on the dividing planes: the lower octant
    EXPECT_EQ(tree.CountElements(root), 1u);
    const QelLooseOctree::ElementIterator stays(tree, root);
    EXPECT_EQ(stays.GetId(), 4u);
    EXPECT_EQ(stays.GetBox().extent.x, 0.1f);
    EXPECT_EQ(tree.CountElements(tree.ChildOf(root, 0)), 4u);
    EXPECT_EQ(tree.CountElements(tree.ChildOf(root, 1)), 1u);
    EXPECT_EQ(Find(tree, {9, 9, 9}, 0.1f), std::vector<uint32_t>{4}) << "the root's are always in";
}

TEST(LooseOctree, KeepsItsElementsWhenItsStorageMovesOrCannotGrow) {
    const std::vector<QelVector3> points = Cloud({0.5f, 0.5f, 0.5f}, 1025);
    QelLooseOctree tree(0.25f);
    GRZ::QelGridFrame3D frame;
    // Covers -0.5 to 1.5 on each axis, just the range of the cloud.
    frame.SetFrame({2, 2, 2}, {0.5f, 0.5f, 0.5f}, 10, {1, 1, 1});
    ASSERT_TRUE(tree.InitFromFrame(frame));
    const auto insert = [&](uint32_t i) {
        // Insert expects grid coordinates, whereas Find below takes the point as it is.
        return tree.Insert(i, tree.PointToGrid(points[i]), {0.01f, 0.01f, 0.01f});
    };
    for (uint32_t i = 0; i < 1024; ++i)
        ASSERT_TRUE(insert(i)) << i; // grows behind 256 elements, in the middle of splits
    {
        // 1024 elements fill the storage again, so the next one has to grow it and fails without
        // memory.
        const NoElementMemory noMemory;
        EXPECT_FALSE(insert(1024));
    }
    // Checks after the failure that the first 1024 are still in their places and that the refused
    // one isn't there.
    for (uint32_t i = 0; i < 1025; ++i)
        EXPECT_EQ(Contains(Find(tree, points[i], 0), i), i < 1024) << i;
    EXPECT_TRUE(insert(1024));

    // Without nodes the build reports failure, and the tree it leaves behind must still answer
    // queries, with nothing.
    const NoTreeMemory noMemory;
    QelLooseMeshVertexOctree another;
    EXPECT_FALSE(another.BuildFromVertices(points, 16));
    EXPECT_TRUE(Find(another, points[0], 1).empty());
}

TEST(LooseOctree, LivesInTheTransformedSpace) {
    const std::vector<QelVector3> points = Cloud({0, 0, 0}, 100);
    // The translation is in the last row, so a point p becomes 2 * p + (10, 0, 0).
    const QelMatrix twiceAndMoved = {{2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 10, 0, 0, 1}};
    QelLooseMeshVertexOctree tree;
    ASSERT_TRUE(tree.BuildFromVertices(points, 16, &twiceAndMoved));
    const QelVector3 moved = {2 * points[7].x + 10, 2 * points[7].y, 2 * points[7].z};
    EXPECT_TRUE(Contains(Find(tree, moved, 1e-3f), 7));
    // The distance is squared and measured from the transformed vertex: 3 away along y gives 9.
    EXPECT_NEAR(tree.VertexDistance2(7, {moved.x, moved.y + 3, moved.z}), 9, 1e-4f);
}

} // namespace
