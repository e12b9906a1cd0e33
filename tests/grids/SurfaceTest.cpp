/*
 * Extracts triangle surfaces from randomly refined grids and checks them as a whole: OpenEdges
 * tells whether a surface is closed and evenly wound, Volume whether it faces outwards and has
 * about the right size. The values at the cell centres decide where the surface runs; negative is
 * inside. Other tests look at the parts below, namely the table of cube cases and the cubes that
 * join leaves of different sizes. The last ones cover appending to a surface and going on to the
 * edge of the grid.
 */
#include "grids/surface/DualMarchingCubes.h"

#include <cmath>
#include <map>
#include <set>

#include "RandomGrid.h"
#include "grids/surface/CubeCases.h"
#include "grids/surface/DualCubes.h"

namespace {

using GRZ::SurfaceEdge;

// Signed distance to a sphere, negative inside.
float Ball(const QelVector3& p) {
    return std::hypot(p.x - 2.03f, p.y - 1.96f, p.z - 2.01f) - 1.17f;
}

// Extracts where the values pass 0. The default leaves the surface open where the grid ends.
GRZ::IndexedSurface SurfaceOf(QelGrid3DGeom* grid, SurfaceEdge edge = SurfaceEdge::kOpen) {
    GRZ::IndexedSurface surface;
    GRZ::DualMarchingCubes(grid, grid->GetValues(), edge, {0.5f, 0.5f, 0.5f}, {1, 1, 1})
        .Extract(0, &surface);
    return surface;
}

// Edges that aren't passed exactly once in each direction.
int OpenEdges(const GRZ::IndexedSurface& surface) {
    std::map<std::pair<uint32_t, uint32_t>, int> edges;
    for (size_t i = 0; i < surface.triangles.size(); i += 3)
        for (size_t k = 0; k < 3; ++k)
            ++edges[{surface.triangles[i + k], surface.triangles[i + (k + 1) % 3]}];
    int open = 0;
    for (const auto& [edge, passes] : edges) {
        const auto back = edges.find({edge.second, edge.first});
        open += passes != 1 || back == edges.end();
    }
    return open;
}

// Adds up the signed volumes of the tetrahedra between the origin and each triangle. The sum means
// something for a closed surface only, where the origin drops out. It is positive if the triangles
// run counterclockwise seen from outside.
double Volume(const GRZ::IndexedSurface& surface) {
    double volume = 0;
    for (size_t i = 0; i < surface.triangles.size(); i += 3) {
        const QelVector3 &a = surface.vertices[surface.triangles[i]],
                         &b = surface.vertices[surface.triangles[i + 1]],
                         &c = surface.vertices[surface.triangles[i + 2]];
        volume += a.x * (b.y * c.z - b.z * c.y) + a.y * (b.z * c.x - b.x * c.z) +
                  a.z * (b.x * c.y - b.y * c.x);
    }
    return volume / 6;
}

// A row's number has bit k set if corner k lies below. Rows 1 and 254 cut the same corner from
// opposite sides, so their triangles have the same edges in opposite order.
TEST(CubeCases, JoinWhatLiesBelow) {
    const GRZ::CubeCases& cases = GRZ::CubeCases::Get();
    const std::map<int, std::vector<int>> rows = {
        {1, {0, 8, 3}},
        {3, {1, 9, 8, 1, 8, 3}},
        {5, {8, 3, 2, 8, 2, 10, 8, 10, 1, 8, 1, 0}},
        {20, {1, 2, 10, 4, 7, 8}},
        {26, {0, 3, 8, 1, 9, 4, 1, 4, 7, 1, 7, 11, 1, 11, 2}},
        {165, {0, 9, 1, 2, 11, 3, 4, 8, 7, 5, 6, 10}},
        {254, {0, 3, 8}},
        {255, {}},
    };
    for (const auto& [row, expected] : rows) {
        const auto& triangles = cases.triangles[size_t(row)];
        // A row ends at its first -1, which the comparison leaves out.
        const std::vector<int> edges(triangles.begin(),
                                     std::find(triangles.begin(), triangles.end(), -1));
        EXPECT_EQ(edges, expected) << "case " << row;
    }
    // One bit for each crossed edge: 0x109 is bits 0, 3 and 8, the edges of row 1 above.
    EXPECT_EQ(cases.crossedEdges[1], 0x109);
    EXPECT_EQ(cases.crossedEdges[2], 0x203);
}

// The printed table of the method begins each polygon at its smallest edge. These rows don't.
TEST(CubeCases, BeginFansWhereNoLineLiesInAFace) {
    const std::set<int> turned = {5,  10, 18, 21, 22, 33, 36,  41,  42,  44,
                                  52, 67, 69, 72, 80, 97, 104, 138, 146, 160};
    const GRZ::CubeCases& cases = GRZ::CubeCases::Get();
    // Rows 0 and 255 have no triangles and so no smallest edge to look at. The comparison works
    // both ways: a row not listed must begin at its smallest edge.
    for (int row = 1; row < 255; ++row) {
        const auto& edges = cases.triangles[size_t(row)];
        const int8_t* end = std::find(edges.begin(), edges.end(), -1);
        EXPECT_EQ(*std::min_element(edges.begin(), end) != edges[0], turned.contains(row)) << row;
    }
}

TEST(DualMarchingCubes, CloseABallOverCellsOfAllSizes) {
    for (uint32_t seed = 0; seed < 12; ++seed) {
        RandomGrid grid(seed, 120);
        grid.Fill(Ball);
        const GRZ::IndexedSurface surface = SurfaceOf(&grid);
        EXPECT_EQ(OpenEdges(surface), 0) << "grid " << seed;
        // The ball's volume is about 6.7. The wide tolerance allows for coarse cells; a surface
        // facing inwards would give about -6.7.
        EXPECT_NEAR(Volume(surface), 4 / 3.0 * M_PI * std::pow(1.17, 3), 1.2)
            << "turned inside out?";
    }
}

TEST(DualMarchingCubes, CloseWhereTheOutsideIsInfinite) {
    RandomGrid grid(3, 120);
    // Crossings now lie between a finite and an infinite value. If interpolation produced a NaN
    // vertex, the volume would be NaN too and fail the comparison with 4.
    grid.Fill([](const QelVector3& p) { return Ball(p) < 0 ? Ball(p) : HUGE_VALF; });
    const GRZ::IndexedSurface surface = SurfaceOf(&grid);
    EXPECT_EQ(OpenEdges(surface), 0);
    EXPECT_GT(Volume(surface), 4);
}

TEST(DualCubes, ComeByKind) {
    RandomGrid grid(5, 120);
    int faces = 0;
    for (uint32_t cell = 0; cell < grid.GetRootGrid().totalCount; ++cell) {
        const GRZ::TreeNodeId leaf = grid.GetRootGrid().firstId + cell;
        const auto neighbours = GRZ::FindUpperNeighbours(grid, leaf);
        // Only undivided root cells that have their upper neighbours are of use here.
        if (!grid.IsLeaf(leaf) || !neighbours) continue;
        const GRZ::LeafDualCubes all = GRZ::CollectLeafDualCubes(grid, leaf);
        EXPECT_TRUE(all.kinds & GRZ::kVertexCube);
        // The cube at the leaf's upper corner always comes, and comes last. The third argument of
        // the collecting call chooses kinds, so 0 gives none.
        EXPECT_EQ(all.cubes[size_t(all.count) - 1], GRZ::MakeVertexDualCube(grid, *neighbours));
        EXPECT_EQ(GRZ::CollectLeafDualCubes(grid, leaf, 0).count, 0);
        EXPECT_EQ(bool(all.kinds & GRZ::kEdgeCubeY),
                  GRZ::MakeEdgeDualCube(grid, *neighbours, 1).has_value());

        const auto face = GRZ::MakeFaceDualCube(grid, *neighbours, 0);
        const auto only = GRZ::CollectLeafDualCubes(grid, leaf, GRZ::kFaceCubeX);
        ASSERT_EQ(only.count, int(face.has_value()));
        if (!face) continue;
        ++faces;
        // Entry 1 is the neighbour along +x, which is divided where there is a face cube. Its
        // children 0, 2, 4 and 6 have the x bit clear and touch the leaf; they fill the odd
        // corners, and the leaf itself stands at all four even ones.
        const GRZ::TreeNodeId beyond = grid.ChildOf((*neighbours)[1]);
        const GRZ::DualCube expected = {leaf, beyond,     leaf, beyond + 2,
                                        leaf, beyond + 4, leaf, beyond + 6};
        EXPECT_EQ(*face, expected);
        EXPECT_EQ(only.cubes[0], expected);
    }
    EXPECT_GT(faces, 0);
}

TEST(DualMarchingCubes, SurroundASingleLeafAndAppend) {
    QelGrid3DGeom grid;
    ASSERT_TRUE(grid.SetupFromFrame());
    grid.FillLeaves(1, true);
    EXPECT_TRUE(SurfaceOf(&grid).vertices.empty());
    grid.Value(grid.RootCellId(1, 1, 1)) = -1;
    GRZ::IndexedSurface surface = SurfaceOf(&grid);
    // An octahedron: one vertex towards each of the six neighbours, and one triangle in each of
    // the eight cubes around the leaf, so 24 indices.
    EXPECT_EQ(surface.vertices.size(), 6u);
    EXPECT_EQ(surface.triangles.size(), 24u);
    // With four floats for each vertex, vertex 1 begins at index 4: its y is at 5 and the padding
    // at 7.
    const std::vector<float> padded = surface.CopyVertices(4);
    ASSERT_EQ(padded.size(), 24u);
    EXPECT_EQ(padded[5], surface.vertices[1].y);
    EXPECT_EQ(padded[7], 0);
    // Extract appends. The new indices must start behind the 6 vertices already there; otherwise
    // the second octahedron would pass the edges of the first again.
    GRZ::DualMarchingCubes(&grid, grid.GetValues(), SurfaceEdge::kOpen, {5, 5, 5}, {1, 1, 1})
        .Extract(0, &surface);
    EXPECT_EQ(surface.triangles.size(), 48u);
    EXPECT_EQ(OpenEdges(surface), 0);
    EXPECT_GE(*std::min_element(surface.triangles.begin() + 24, surface.triangles.end()), 6u);
}

TEST(DualMarchingCubes, GoOnToTheEdgeOfTheGrid) {
    const auto slab = [](const QelVector3& p) { return p.x - 1.9f; };
    std::map<uint32_t, size_t> triangles;
    for (const uint32_t border : {1u, 2u}) {
        QelGrid3DGeom grid;
        GRZ::QelGridFrame3D frame;
        frame.SetBorder({border, border, border});
        grid.SetFrame(frame);
        ASSERT_TRUE(grid.SetupFromFrame());
        for (int z = 0; z < 4; ++z)
            for (int y = 0; y < 4; ++y)
                for (int x = 0; x < 4; ++x)
                    grid.Value(grid.RootCellId(x, y, z)) = slab({x + 0.5f, y + 0.5f, z + 0.5f});
        // The plane x = 1.9 lies between the centres 1.5 and 2.5. Four centres along y and z span
        // 3 x 3 squares, each with two triangles of three indices, 54 in all.
        EXPECT_EQ(SurfaceOf(&grid).triangles.size(), 3u * 3 * 2 * 3) << "between the centres";
        triangles[border] = SurfaceOf(&grid, SurfaceEdge::kClosedLinear).triangles.size();
    }
    EXPECT_EQ(triangles[1], triangles[2]) << "a wider ring changes nothing";
    EXPECT_GT(triangles[1], 3u * 3 * 2 * 3);
}

} // namespace
