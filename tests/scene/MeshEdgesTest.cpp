#include "scene/mesh/QelMeshEdges.h"

#include <cmath>
#include <ctime>
#include <set>
#include <span>

#include "PolygonMesh.h"
#include "editing/mesh/QelMeshWalks.h"

namespace {

using Indices = PolygonMesh::Indices;

void Build(PolygonMesh* mesh) { QelMeshFlagUVSeamEdges(mesh->Get()); }

// Triangles around vertex 0, of which `count` of six are there.
PolygonMesh MakeFan(int count) {
    std::vector<QelVector3> positions = {{0, 0, 0}};
    std::vector<Indices> triangles;
    for (uint32_t i = 0; i < 6; ++i) {
        positions.push_back({std::cos(i * 1.047f), std::sin(i * 1.047f), 0});
        if (int(i) < count) triangles.push_back({0, i + 1, (i + 1) % 6 + 1});
    }
    return PolygonMesh(positions, triangles);
}

TEST(MeshEdges, JoinTheTrianglesOnBothSides) {
    PolygonMesh mesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 0, 1}},
                     {{0, 1, 2}, {1, 0, 3}, {1, 1, 2}});
    mesh->face[1].faceNormal = {0, 0.8f, 0.6f};
    Build(&mesh);
    ASSERT_EQ(mesh->numEdges, 5);
    int shared = 0;
    for (const QelMeshEdge& edge : std::span(mesh->edge, mesh->numEdges)) {
        if (QelMeshEdgeHalfCount(edge) < 2) continue;
        ++shared;
        EXPECT_FLOAT_EQ(edge.creaseCosine, 0.6f);
        EXPECT_EQ(edge.side[0].startVertex, edge.side[1].endVertex);
        EXPECT_EQ(edge.side[0].endVertex, edge.side[1].startVertex);
    }
    EXPECT_EQ(shared, 1);
    for (const uint32_t halfEdge : mesh->face[2].halfEdgeIndexes)
        EXPECT_EQ(QelMeshGetHalfEdge(*mesh, halfEdge), nullptr) << "two corners in one place";
}

// Copies of a leaf that nobody has moved apart yet, seen from both sides.
TEST(MeshEdges, PairThousandsOfFacesInOnePlaceQuickly) {
    constexpr int kLeaves = 100'000;
    std::vector<Indices> triangles(kLeaves, {0, 1, 2});
    triangles.resize(2 * kLeaves, {2, 1, 0});
    PolygonMesh mesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, triangles);
    const std::clock_t start = std::clock();
    Build(&mesh);
    EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
    ASSERT_EQ(mesh->numEdges, 3 * kLeaves);
    for (const QelMeshEdge& edge : std::span(mesh->edge, mesh->numEdges))
        ASSERT_EQ(QelMeshEdgeHalfCount(edge), 2);
}

// Crossed planes, as distant trees have them: all left halves come first.
TEST(MeshEdges, PairHalvesInTheirOrder) {
    constexpr uint32_t kPlanes = 5;
    std::vector<Indices> halves;
    for (uint32_t i = 0; i < kPlanes; ++i)
        halves.push_back({0, 1, 2 + i});
    for (uint32_t i = 0; i < kPlanes; ++i)
        halves.push_back({1, 0, 2 + kPlanes + i});
    PolygonMesh mesh(std::vector<QelVector3>(2 + 2 * kPlanes), halves);
    Build(&mesh);
    for (uint32_t i = 0; i < kPlanes; ++i) {
        const uint32_t middle = mesh->face[i].halfEdgeIndexes[0];
        const QelMeshHalfEdge* other = QelMeshGetOppositeHalfEdge(*mesh, middle);
        ASSERT_TRUE(other);
        EXPECT_EQ(other->face, int32_t(kPlanes + i));
    }
}

TEST(MeshEdges, SeamsAreWhereTheTextureDiffers) {
    for (const bool isSeam : {false, true}) {
        PolygonMesh mesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2}, {0, 2, 3}});
        mesh.SetTexture({{0, 0}, {1, 0}, {1, 1}, {0, 1}, {1, 1}, {0.5f, 0}},
                        {{0, 1, 2}, {isSeam ? 5u : 0u, 4, 3}});
        ASSERT_EQ(mesh.Prepare(), QEL_ERROR_NONE); // splits the vertices along a seam
        ASSERT_EQ(mesh->numEdges, 5);
        for (const QelMeshEdge& edge : std::span(mesh->edge, mesh->numEdges))
            EXPECT_EQ(edge.uvSeam, isSeam || QelMeshEdgeHalfCount(edge) < 2);
    }
}

TEST(MeshEdges, WalksMeetEveryNeighbour) {
    for (const int count : {1, 3, 6}) {
        PolygonMesh fan = MakeFan(count);
        Build(&fan);
        for (int start = 0; start < count; ++start) {
            std::multiset<uint32_t> neighbours;
            QelMeshVertexCirculator around;
            for (around.Init(*fan, fan->face[start].halfEdgeIndexes[0]); !around.IsDone();
                 around.Next())
                neighbours.insert(around.GetNeighborVertex());
            EXPECT_EQ(int(neighbours.size()), std::min(count + 1, 6));
            EXPECT_EQ(std::set(neighbours.begin(), neighbours.end()).size(), neighbours.size());
        }
        int halfEdges = 0;
        QelMeshHalfEdgeIterator all;
        for (all.Init(*fan); !all.IsDone(); all.Next())
            ++halfEdges;
        EXPECT_EQ(halfEdges, 3 * count);
        int sides = 0;
        QelMeshFaceLoop loop;
        for (loop.InitFromFace(*fan, 0); !loop.IsDone(); loop.Next())
            ++sides;
        EXPECT_EQ(sides, 3);
    }
}

// A host's own edges may lead anywhere.
TEST(MeshEdges, DamagedEdgesEndAWalk) {
    PolygonMesh fan = MakeFan(6);
    Build(&fan);
    fan->edgesSupplied = 1;
    for (const uint32_t damage : {0u, 5000u, 0x3FFFFFFFu, kQelNoHalfEdge}) {
        for (int i = 0; i < fan->numEdges; ++i)
            fan->edge[i].side[i % 2].next = fan->edge[i].side[i % 2].previous = damage;
        fan->edge[1].side[0].face = 1000;
        Build(&fan); // keeps the edges and marks the seams
        QelMeshVertexCirculator around;
        int steps = 0;
        for (around.Init(*fan, fan->face[2].halfEdgeIndexes[0]); !around.IsDone(); around.Next())
            ++steps;
        QelMeshFaceLoop loop;
        for (loop.InitFromFace(*fan, 2); !loop.IsDone(); loop.Next())
            ++steps;
        EXPECT_LE(steps, 5 * fan->numEdges);
    }
}

TEST(MeshEdges, SuppliedEdgesAreMadeAnewWhenMergingTookThem) {
    PolygonMesh cube(CubePositions(), CubeSides());
    cube->edgesSupplied = 1;
    ASSERT_EQ(cube.Prepare(), QEL_ERROR_NONE);
    EXPECT_EQ(cube->numEdges, 18);
}

} // namespace
