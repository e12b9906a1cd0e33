/*
 * Builds trees over tiny triangles with GridTreeBuilder and checks their structure, memory use and
 * split counts. Triangles owns the input, Visit walks a finished tree and gathers what its leaves
 * hold, and the tests compare that with the input. Where a CountingAllocator is used, it is
 * declared before the builder, so it is there for the builder's whole life.
 */
#include <gtest/gtest.h>

#include <limits>
#include <set>
#include <vector>

#include "../CountingAllocator.h"
#include "zyn/geometry/Triangle.h"
#include "zyn/rayquery/GridTreeBuilder.h"

using namespace ZYN;

namespace {

// Small triangles around the given centres.
struct Triangles {
    std::vector<float4> corners;
    std::vector<Triangle> all;

    explicit Triangles(const std::vector<float4>& centres, float size = 0.001f) {
        for (const float4& c : centres)
            for (const float4& offset :
                 {float4(-1, -1, 0, 0), float4(1, -1, 0, 0), float4(0, 1, 0, 0)})
                corners.push_back(c + offset * size);
        // Pointers are taken only once corners is complete, because push_back may move its
        // elements. Copying a Triangles would leave the copy pointing into the corners of the
        // first.
        all.resize(centres.size());
        for (size_t i = 0; i < corners.size(); ++i)
            all[i / 3].mpVertices[i % 3] = &corners[i];
    }
};

std::vector<float4> PlaneOf(int side, float size) {
    std::vector<float4> centres;
    // Row by row from the origin: PlaneOf(10, 10) has x and y from 0 to 9 in steps of 1.
    for (int i = 0; i < side * side; ++i)
        centres.push_back({i % side * size / side, i / side * size / side, 0, 1});
    return centres;
}

// Checks what every node promises, and collects the triangles.
void Visit(const TriTreeNode& node, std::multiset<const Triangle*>* found) {
    BBox content;
    if (node.isLeaf()) {
        ASSERT_GT(node.mnCount, 0u);
        for (uint32_t i = 0; i < node.mnCount; ++i) {
            found->insert(node.mpTriangles[i]);
            content.extend(node.mpTriangles[i]->getBounds());
        }
    } else {
        ASSERT_EQ(node.mnCount, node.mpLower->mnCount + node.mpUpper->mnCount);
        content.extend(node.mpLower->mBounds);
        content.extend(node.mpUpper->mBounds);
        Visit(*node.mpLower, found);
        Visit(*node.mpUpper, found);
    }
    // Each box must contain the other, so the node's bounds equal those of its content: neither
    // too small nor loose.
    EXPECT_TRUE(content.isInside(node.mBounds) && node.mBounds.isInside(content));
}

} // namespace

TEST(GridTree, HasAboutOneCellForEachTriangle) {
    // All expected numbers are powers of two. The box of 4 by 1 by 1 gets 16, 4 and 4 cells, each
    // 0.25 wide on every axis, while an axis that is tiny beside the others keeps a single cell.
    const struct {
        float4 extent;
        uint32_t count;
        uint32_t expected[3];
    } kCases[] = {
        {float4(1e-5f), 1, {1, 1, 1}},
        {float4(1e-5f), 5, {2, 2, 2}},
        {{4, 1, 1, 1}, 64, {16, 4, 4}},
        {{1, 1e-5f, 1e-5f, 1}, 2, {2, 1, 1}},
        {{1, 1, 1e-5f, 1}, 1000, {512, 512, 1}},
        // Flat and large: not a cell for every pair of rows and columns.
        {{1000, 1000, 1e-5f, 1}, 20'000, {1024, 1024, 1}},
        {{1000, 1000, 1e-5f, 1}, 1'000'000, {2048, 2048, 1}},
    };
    for (const auto& c : kCases) {
        uint32_t dimensions[3];
        computeGridDimensions(c.extent, c.count, dimensions);
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(dimensions[i], c.expected[i]) << c.count << ", axis " << i;
    }
}

TEST(GridTree, HoldsEveryTriangleOnceInTightBoxes) {
    std::vector<float4> line, pile(100, float4(3, 4, 5, 1));
    // The gaps grow from 0.01 at the start to about 15.5 at the end, so equal cells are crowded at
    // one end and mostly empty at the other. The pile is the extreme: its triangles coincide and
    // no plane can part them.
    for (int i = 0; i < 777; ++i)
        line.push_back({i * i * 0.01f, 0, i % 10 * 1e-6f, 1});
    for (const auto& centres : {PlaneOf(1, 1), PlaneOf(30, 1000), line, pile}) {
        const Triangles triangles(centres);
        GridTreeBuilder builder;
        const auto count = static_cast<int32_t>(triangles.all.size());
        const TriTreeNode* root = builder.build(count, triangles.all.data());
        ASSERT_TRUE(root);
        std::multiset<const Triangle*> found;
        Visit(*root, &found);
        EXPECT_EQ(found.size(), triangles.all.size());
        // The multiset's size shows a lost or surplus entry; the set's size shows whether one
        // triangle stands in for another.
        EXPECT_EQ(std::set(found.begin(), found.end()).size(), triangles.all.size());
        EXPECT_EQ(root->mnCount, triangles.all.size());
        EXPECT_EQ(root->mBounds.mvMin.w, 1);
    }
}

TEST(GridTree, AFlatPlaneTakesNoMoreMemoryThanItsTriangles) {
    const Triangles plane(PlaneOf(316, 1000));
    CountingAllocator memory;
    GridTreeBuilder builder;
    ASSERT_TRUE(builder.build(static_cast<int32_t>(plane.all.size()), plane.all.data()));
    uint64_t bytes = 0;
    // Summed while the builder is alive and still holds the tree. For 99,856 triangles the limit
    // comes to about 210 bytes each.
    for (const auto& [block, size] : memory.mBlocks)
        bytes += size;
    EXPECT_LT(bytes, 20u << 20);
}

// Positions that overflow while they are scaled to cells.
TEST(GridTree, StandsAnyCoordinates) {
    const float huge = std::numeric_limits<float>::max();
    // With size 0 every triangle is a point at its centre. The width from -huge to huge is already
    // infinite as a float.
    const Triangles triangles(
        {{-huge, 0, 0, 1}, {huge, 0, 0, 1}, {0, huge, 1e-30f, 1}, {1, 1, -huge / 2, 1}}, 0);
    GridTreeBuilder builder;
    const TriTreeNode* root = builder.build(4, triangles.all.data());
    ASSERT_TRUE(root);
    EXPECT_EQ(root->mnCount, 4u);
    EXPECT_FALSE(builder.build(0, triangles.all.data()));
    EXPECT_FALSE(builder.build(-1, triangles.all.data()));
}

TEST(GridTree, IsNullWithoutMemory) {
    const Triangles triangles(PlaneOf(10, 1));
    CountingAllocator memory;
    GridTreeBuilder builder;
    int refused = 0;
    for (;; ++refused) {
        // Each round lets one more allocation through until the build succeeds. A build that fails
        // on the way must return null and have given back every block it got.
        memory.mnRefuseAfter = refused;
        if (builder.build(100, triangles.all.data())) break;
        EXPECT_TRUE(memory.mBlocks.empty());
    }
    EXPECT_GT(refused, 3);
}

TEST(GridTree, CountsTrianglesOnBothSidesOfPlanes) {
    const Triangles triangles(PlaneOf(10, 10), 0.25f); // x from -0.25 to 9.25
    GridTreeBuilder builder;
    const TriTreeNode* root = builder.build(100, triangles.all.data());
    // Each column of ten triangles reaches 0.25 to both sides of its centre. The plane at 5 cuts
    // the column there, which counts on both sides: 60 and 50. A column that merely touches the
    // plane counts on its own side only: at 4.75 the one from 4.75 to 5.25 is above, so 50 and 50.
    const struct {
        float plane;
        uint32_t below, above;
    } kCases[] = {{-1, 0, 100},    {0, 10, 100}, {0.25f, 10, 90},
                  {4.75f, 50, 50}, {5, 60, 50},  {10, 100, 0}};
    for (const auto& c : kCases) {
        uint32_t below = 1, above = 2; // adds to what is there
        root->countSplitPrimitives(0, c.plane, c.plane, 0, &below, &above);
        EXPECT_EQ(below - 1, c.below) << c.plane;
        EXPECT_EQ(above - 2, c.above) << c.plane;
    }
}
