/*
 * Checks how values stored per cell become a continuous field, by comparing it with answers known
 * beforehand. The first tests look at the stencil tables behind the interpolation, the next ones
 * sample whole grids at random places, and the last ones cover differences between cells, the
 * filling of the border and the merging of cells. Random grids and points come from fixed seeds,
 * so a failure repeats on the next run. Linear is the usual yardstick, because correct weights
 * reproduce a linear function between cells of different sizes too.
 */
#include "RandomGrid.h"

#include <bit>
#include <cmath>
#include <numeric>
#include <random>

#include "grids/field/FieldBorder.h"

namespace {

using GRZ::TreeNodeId;
// The slopes 2, -1 and 0.5 differ in size and sign, so that swapped axes or directions show up.
// GrowsByTheSameOnBothSidesOfACell repeats them as numbers; change both together.
float Linear(const QelVector3& p) { return 3 + 2 * p.x - p.y + 0.5f * p.z; }

// Stays within 0 to 4 on each axis, the interior of a grid of 4 x 4 x 4 root cells. The braces fix
// the order of the draws as x, y, z, which keeps the places the same for a given seed.
QelVector3 RandomPlace(std::mt19937* random) {
    std::uniform_real_distribution<float> place(0, 4);
    return {place(*random), place(*random), place(*random)};
}

TEST(CellStencils, AreSharedBetweenAllKindsOfCells) {
    const GRZ::CellStencils& stencils = GRZ::CellStencils::Get();
    EXPECT_EQ(stencils.StencilCount(), 465u);
    EXPECT_EQ(stencils.WeightListCount(), 19u); // the empty one too
    // Codes 0 and 255, where no cell or each of the eight is subdivided, are left out. A class
    // index of 20 or more makes at() throw, which fails the test.
    std::array<int, 20> classSizes = {};
    for (int code = 1; code < 255; ++code) {
        ++classSizes.at(size_t(stencils.ClassOf(uint8_t(code)).index));
        int empty = 0;
        for (const GRZ::CellStencil* stencil : stencils.TableOf(uint8_t(code)).stencils) {
            if (!stencil) continue;
            empty += stencil->count == 0;
            if (!stencil->count) continue;
            EXPECT_NEAR(std::accumulate(stencil->weights, stencil->weights + stencil->count, 0.0f),
                        1, 1e-6f);
        }
        // Each set bit of the code stands for a subdivided cell and accounts for one stencil
        // without terms. Code 6 has bits 1 and 2 set and so needs two of them. Null entries are
        // places without a stencil and don't count.
        EXPECT_EQ(empty, std::popcount(uint32_t(code)));
    }
    EXPECT_EQ(std::accumulate(classSizes.begin(), classSizes.end(), 0), 254);
}

TEST(CellStencils, WeighTheCellsAsTheirPlaceAsks) {
    // Cells 1 and 2 subdivided; the inner corner has 13 terms from 1/192 to 1/3.
    const GRZ::CellStencilTable& table = GRZ::CellStencils::Get().TableOf(6);
    // The index has one digit to the base 4 for each axis: 16 + 4 + 1 is one step along all three,
    // while the 4 further down is one step along the second axis alone.
    const GRZ::CellStencil& inner = *table.stencils[16 + 4 + 1];
    ASSERT_EQ(inner.count, 13);
    EXPECT_FLOAT_EQ(inner.weights[0], 1 / 192.0f);
    EXPECT_EQ(inner.entries[0], 7);
    EXPECT_FLOAT_EQ(inner.weights[12], 1 / 3.0f);
    EXPECT_EQ(inner.entries[12], 0);
    EXPECT_FLOAT_EQ(table.stencils[4]->weights[4], 2 / 3.0f); // on the edge of cells 0 and 2
}

// Linear runs from -1 to 13 here, where floats lie up to about 1e-6 apart, so the tolerance leaves
// room for some twenty such steps of rounding.
TEST(Field, ReproducesLinearFunctionsBetweenCellsOfAllSizes) {
    for (uint32_t seed = 0; seed < 8; ++seed) {
        RandomGrid grid(seed);
        grid.Fill(Linear);
        std::mt19937 random(seed);
        for (int i = 0; i < 5000; ++i) {
            const QelVector3 p = RandomPlace(&random);
            ASSERT_NEAR(grid.ValueAt(p), Linear(p), 2e-5f) << p.x << ", " << p.y << ", " << p.z;
        }
    }
}

TEST(Field, IsContinuousAndTheSameByClassAndByCode) {
    for (uint32_t seed = 0; seed < 4; ++seed) {
        RandomGrid grid(seed);
        std::mt19937 random(seed);
        std::uniform_real_distribution<float> noise(-1, 1);
        // Noise has no smoothness of its own, so whatever continuity the next loop finds comes
        // from the interpolation.
        grid.ForEachNode(
            [&](TreeNodeId node, const QelVector3&, float) { grid.Value(node) = noise(random); });
        for (int i = 0; i < 5000; ++i) {
            QelVector3 p = RandomPlace(&random);
            // The axis changes with i. For example, 1.3 * 32 = 41.6 rounds to 42 and gives 1.3125.
            p[i % 3] = std::round(p[i % 3] * 32) / 32; // on a plane where cells of some size meet
            ASSERT_NEAR(grid.ValueAt(p), grid.ValueAtByCode(p), 1e-5f);
            QelVector3 before = p;
            // A place snapped to 0 steps just outside the interior here, so the border takes part
            // as well. The tolerance of 2e-3 over a step of 1e-5 allows a slope of 200, which
            // leaves room for steep noise between small cells.
            before[i % 3] -= 1e-5f;
            ASSERT_NEAR(grid.ValueAt(before), grid.ValueAt(p), 2e-3f);
        }
    }
}

TEST(Field, AnswersEverywhere) {
    for (const uint32_t border : {0u, 1u}) {
        GRZ::QelGridFrame3D frame;
        frame.SetBorder({border, border, border});
        QelGrid3DGeom grid;
        grid.SetFrame(frame);
        ASSERT_TRUE(grid.SetupFromFrame());
        // Root cells are numbered from the interior, so a border of 1 makes them run from -1 to 4
        // instead of 0 to 3.
        const int first = -int(border), last = 3 + int(border);
        for (int z = first; z <= last; ++z)
            for (int y = first; y <= last; ++y)
                for (int x = first; x <= last; ++x)
                    grid.Value(grid.RootCellId(x, y, z)) = float(x);
        // Beyond the outermost centres it stays as it is there.
        for (const float far : {-HUGE_VALF, -1e9f, float(first) + 0.2f})
            EXPECT_EQ(grid.ValueAt({far, 2, 2}), float(first));
        // The centre of the last cell is at last + 0.5, so last + 0.8 is still in the cell but
        // already beyond its centre. Infinity has to work like any large number.
        for (const float far : {float(last) + 0.8f, 1e9f, HUGE_VALF})
            EXPECT_EQ(grid.ValueAt({far, 2, 2}), float(last));
        EXPECT_EQ(grid.ValueAt({0, std::nanf(""), 0}), GRZ::kUnsetFieldValue);

        // Divided cells next to whole ones, right at the edge.
        for (const int at : {first, last})
            for (const int y : {first, 1, last}) {
                // Each of these cells has whole neighbours along z, and at the first and last x it
                // also touches the end of the grid.
                const TreeNodeId cell = grid.RootCellId(at, y, 1);
                ASSERT_TRUE(grid.Subdivide(cell));
                grid.Value(cell) = 7;
            }
        // With 7 in the leaves, weights that sum to 1 give 7 back wherever they are applied. A
        // term that reads a cell without a value would stand out.
        grid.FillLeaves(7, true);
        std::mt19937 random(1);
        // Reaches beyond the root cells for both borders, which end at 0 and 4 or at -1 and 5.
        std::uniform_real_distribution<float> place(-2, 6);
        for (int i = 0; i < 20000; ++i)
            ASSERT_NEAR(grid.ValueAt({place(random), place(random), place(random)}), 7, 1e-5f);
    }
}

TEST(Field, GrowsByTheSameOnBothSidesOfACell) {
    RandomGrid grid(3);
    grid.Fill(Linear);
    const float slopes[] = {2, -1, 0.5f};
    grid.ForEachNode([&](TreeNodeId node, const QelVector3& centre, float size) {
        // Only interior leaves are compared, since their neighbours have values from Fill on both
        // sides.
        if (!grid.IsLeaf(node) || grid.FlagsRef(node).outside) return;
        for (uint32_t direction = 0; direction < 6; ++direction)
            EXPECT_NEAR(GRZ::FieldDifference(grid, grid.GetValues(), node, direction),
                        slopes[direction / 2] * size, 1e-4f)
                << centre.x << ", " << centre.y << ", " << centre.z << " towards " << direction;
    });
    // A direction past 5 and a cell outside the interior give exactly 0, although the function has
    // a slope along each axis.
    EXPECT_EQ(GRZ::FieldDifference(grid, grid.GetValues(), grid.RootCellId(0, 0, 0), 6), 0);
    EXPECT_EQ(GRZ::FieldDifference(grid, grid.GetValues(), grid.RootCellId(-1, 0, 0), 0), 0);
}

TEST(FieldBorder, FollowsFromTheInterior) {
    QelGrid3DGeom grid;
    ASSERT_TRUE(grid.SetupFromFrame());
    for (int z = 0; z < 4; ++z)
        for (int y = 0; y < 4; ++y)
            for (int x = 0; x < 4; ++x)
                grid.Value(grid.RootCellId(x, y, z)) = float(z) + 0.5f;
    // The constant border takes the nearest interior cell: (-1, 4, 4) is clamped to (0, 3, 3),
    // whose value is 3.5.
    GRZ::ExtendFieldBorderConstant(grid, grid.GetValues());
    EXPECT_EQ(grid.Value(grid.RootCellId(1, 1, -1)), 0.5f);
    EXPECT_EQ(grid.Value(grid.RootCellId(-1, 4, 4)), 3.5f);
    // Runs over the border just filled and has to replace it. Going on with the slope of 1 along z
    // gives -1 + 0.5 = -0.5 below and 4 + 0.5 = 4.5 above.
    GRZ::ExtendFieldBorderLinear(grid, grid.GetValues());
    EXPECT_EQ(grid.Value(grid.RootCellId(1, 1, -1)), -0.5f);
    EXPECT_EQ(grid.Value(grid.RootCellId(-1, 4, 4)), 4.5f);

    // Above the middle of a face, where nothing is read that isn't filled yet.
    RandomGrid refined(5);
    refined.Fill(Linear);
    refined.ForEachNode([&](TreeNodeId node, const QelVector3&, float) {
        // Wipes what Fill wrote outside, so that the right values can only come from the
        // extension.
        if (refined.FlagsRef(node).outside && refined.IsLeaf(node)) refined.Value(node) = 0;
    });
    GRZ::ExtendFieldBorderLinear(refined, refined.GetValues());
    for (const int z : {-1, 4})
        for (const int y : {1, 2})
            for (const int x : {1, 2}) {
                const TreeNodeId cell = refined.RootCellId(x, y, z);
                EXPECT_NEAR(refined.Value(cell), Linear({x + 0.5f, y + 0.5f, z + 0.5f}), 1e-3f);
            }
}

TEST(QelGrid3DGeom, MergesWhatNoNeighbourNeedsFine) {
    QelGrid3DGeom grid;
    ASSERT_TRUE(grid.SetupFromFrame());
    // The two cells cover 1 to 2 and 2 to 3 on each axis and therefore share just the point (2, 2,
    // 2).
    const TreeNodeId node = grid.RootCellId(1, 1, 1), corner = grid.RootCellId(2, 2, 2);
    ASSERT_TRUE(grid.Subdivide(node) && grid.Subdivide(corner));
    grid.InitChildValues(node, grid.ChildOf(node));
    EXPECT_EQ(grid.Value(grid.ChildOf(node, 3)), GRZ::kUnsetFieldValue);
    EXPECT_FALSE(grid.CanCoarsen(node)) << "nobody has allowed it";
    for (uint32_t k = 0; k < 8; ++k) {
        grid.FlagsRef(grid.ChildOf(node, k)).mergeable = 1;
        grid.Value(grid.ChildOf(node, k)) = float(k + 1);
    }
    GRZ::TreeIdList merged;
    // The other cell is divided once at this point, and one level of difference doesn't prevent
    // the merge. The node receives the mean of its children, (1 + 2 + ... + 8) / 8 = 4.5.
    grid.Coarsen(node, &merged);
    EXPECT_EQ(merged.GetCount(), 1u);
    EXPECT_EQ(grid.Value(node), 4.5f);
    ASSERT_TRUE(grid.Subdivide(grid.ChildOf(corner)));
    EXPECT_FALSE(grid.CanCoarsen(node)) << "the cell across the corner is two levels finer";
}

} // namespace
