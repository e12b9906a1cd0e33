#include "gl/draw/QelGLVertexBuffer.h"

#include <array>

#include "gl/draw/QelTriangleRanges.h"
#include "gl/frame/QelMaterialBinder.h"
#include "records/QelDisplayList.h"
#include "tests/gl/CallCounter.h"
#include "tests/gl/Canvas.h"

namespace {

constexpr int kStrips = 6;

// Material 0 is red, 1 is green, and so on; those at and above `count` are left out.
struct Colors : QelMaterialBinder {
    void Begin(const QelDrawItem&) override {}
    bool Bind(int material) override {
        ++binds;
        glColor3f(material == 0, material == 1, material == 2);
        return material != leftOut;
    }
    int binds = 0, leftOut = -1;
};

// Upright strips from left to right, two triangles each, with materials in any order. Neighbours
// share their vertices.
class VertexBuffer : public testing::Test {
protected:
    VertexBuffer() {
        for (int i = 0; i <= kStrips; ++i)
            for (int up = 0; up < 2; ++up)
                fPositions[size_t(2 * i + up)] = {2 * float(i) / kStrips - 1, 2 * float(up) - 1, 0};
        for (uint32_t i = 0; i < kStrips; ++i) {
            const uint32_t a = 2 * i;
            const uint32_t corners[] = {a, a + 2, a + 3, a, a + 3, a + 1};
            std::copy_n(corners, 6, &fTriangles[6 * i]);
            fFaces[i].numPoints = 4;
            fFaces[i].points = &fTriangles[6 * i];
            fFaces[i].numTriangles = 2;
            fFaces[i].triangleCorners = &fTriangles[6 * i];
            fFaces[i].flags = kQelFaceShown;
            fFaces[i].materialID = int(i) % 3;
        }
        fMesh.vertices = 2 * (kStrips + 1);
        fMesh.vertex = fPositions.data();
        fMesh.faces = kStrips;
        fMesh.face = fFaces.data();
        fMesh.triangles = 2 * kStrips;
        fMesh.triangle = fTriangles.data();
        glDisable(GL_DEPTH_TEST);
    }

    // A digit for each strip: 1 red, 2 green, 3 blue, 0 nothing.
    std::string Draw(const QelDLNode* node = nullptr) {
        fBuffer.Update(fMesh, node, fMaterialCount);
        return Draw(fBuffer);
    }
    std::string Draw(const QelGLVertexBuffer& buffer) {
        fCanvas.Clear();
        buffer.Draw(fColors);
        std::string strips;
        for (int i = 0; i < kStrips; ++i) {
            const float4 color = fCanvas.At((float(i) + 0.5f) / kStrips, 0.5f);
            strips += color.x > 0.5f ? '1' : color.y > 0.5f ? '2' : color.z > 0.5f ? '3' : '0';
        }
        return strips;
    }

    void ExpectDiagonalOf(const QelGLVertexBuffer& buffer) {
        fCanvas.Clear();
        glColor3f(1, 1, 1);
        const uint32_t diagonal[] = {0, 2 * kStrips + 1};
        buffer.DrawPrimitives(GL_LINES, diagonal);
        EXPECT_EQ(fCanvas.At(0.5f, 0.5f).x, 1);
        EXPECT_EQ(fCanvas.At(0.5f, 0.3f).x, 0);
    }

    Canvas fCanvas;
    std::array<QelVector3, 2 * (kStrips + 1)> fPositions;
    std::array<uint32_t, 6 * kStrips> fTriangles;
    std::array<QelMeshFace, kStrips> fFaces = {};
    QelMesh fMesh = {};
    Colors fColors;
    int fMaterialCount = 3;
    QelGLVertexBuffer fBuffer;
};

TEST_F(VertexBuffer, DrawsEachMaterialOnce) {
    EXPECT_EQ(Draw(), "123123");
    EXPECT_EQ(fColors.binds, 3);
    fColors.leftOut = 1;
    EXPECT_EQ(Draw(), "103103");
}

TEST_F(VertexBuffer, LeavesOutFacesOfUnknownMaterials) {
    fFaces[1].materialID = 7;
    EXPECT_EQ(Draw(), "103123");
    fMaterialCount = 8;
    Draw();
    EXPECT_EQ(fColors.binds, 3 + 4);
}

TEST_F(VertexBuffer, HidesFacesWhateverTheyShare) {
    fFaces[0].flags = fFaces[2].flags = 0; // both share vertices with the shown one between them
    EXPECT_EQ(Draw(), "020123");

    const uint8_t shown = 0b101010;
    QelDLVisibility visibility = {QelDLFaceVisibility, 0, {}, &shown};
    QelDLOverrides overrides = {};
    overrides.visibility = &visibility;
    QelDLNode node = {};
    node.overrides = &overrides;
    fBuffer.InvalidateFaces();
    EXPECT_EQ(Draw(&node), "020103");
}

TEST_F(VertexBuffer, SendsOnlyWhatChanged) {
    Draw();
    TakeGLCalls();
    Draw();
    fBuffer.InvalidateFaces();
    Draw();
    EXPECT_EQ(TakeGLCalls().bufferData, 0);
    fFaces[3].flags = 0;
    fBuffer.InvalidateFaces();
    EXPECT_EQ(Draw(), "123023");
    EXPECT_EQ(TakeGLCalls().bufferData, 1);
    fPositions[0].x = fPositions[1].x = 0;
    fBuffer.Invalidate();
    EXPECT_EQ(Draw()[0], '0');
    EXPECT_EQ(TakeGLCalls().bufferData, 2); // positions and triangles
}

TEST_F(VertexBuffer, DrawsFromMemoryAsWell) {
    TakeGLCalls();
    fBuffer.StayInMemory(true);
    EXPECT_EQ(Draw(), "123123");
    EXPECT_EQ(TakeGLCalls().bufferData, 0);
    fBuffer.StayInMemory(false);
    EXPECT_EQ(Draw(), "123123");
    EXPECT_GT(TakeGLCalls().bufferData, 0);
}

TEST_F(VertexBuffer, SurvivesBadIndicesAndGrowth) {
    fTriangles[0] = 1000;
    fMesh.faces = 1;
    fMesh.triangles = 2;
    Draw();
    fTriangles[0] = 0;
    fMesh.faces = kStrips;
    fMesh.triangles = 2 * kStrips;
    EXPECT_EQ(Draw(), "123123");
    fTriangles[0] = 1'000'000'000;
    fMesh.vertices = -1;
    EXPECT_EQ(QelFaceBlocks().Get(fMesh).size(), 1u);
}

TEST_F(VertexBuffer, StopsAtTheEndOfTheTriangles) {
    fMesh.triangles = 4; // of two faces, though there are more
    EXPECT_EQ(Draw(), "120000");
    const QelTriangleRanges ranges(fMesh);
    EXPECT_EQ(ranges.TrianglesOf(1).size(), 2u);
    EXPECT_TRUE(ranges.TrianglesOf(kStrips - 1).empty());
}

TEST_F(VertexBuffer, SplitsThePolygonsOfAMeshWithoutTriangles) {
    std::array<std::array<uint32_t, 4>, kStrips> around;
    for (uint32_t i = 0; i < kStrips; ++i) {
        around[i] = {2 * i, 2 * i + 2, 2 * i + 3, 2 * i + 1};
        fFaces[i].points = around[i].data();
        fFaces[i].numTriangles = 0;
        fFaces[i].triangleCorners = nullptr;
    }
    around[4][2] = 1000; // this one can't be drawn
    fMesh.triangles = 0;
    fMesh.triangle = nullptr;
    EXPECT_EQ(Draw(), "123103");
    EXPECT_FALSE(fFaces[0].triangleCorners) << "the host's mesh stays as it is";
    fMesh.vertices = -1; // a damaged count
    EXPECT_TRUE(QelTriangleRanges(fMesh).TrianglesOf(0).empty());
}

TEST_F(VertexBuffer, DrawsLinesAndPointsOfTheMesh) {
    fBuffer.Update(fMesh, nullptr, 3);
    ExpectDiagonalOf(fBuffer);
}

TEST_F(VertexBuffer, SharesABlockWithOtherSmallMeshes) {
    QelGLMeshBlocks blocks;
    QelGLVertexBuffer first(&blocks), second(&blocks);
    first.Update(fMesh, nullptr, 3);
    fFaces[0].materialID = 2;
    fFaces[5].flags = 0;
    second.Update(fMesh, nullptr, 3);
    EXPECT_EQ(Draw(first), "123123");
    EXPECT_EQ(Draw(second), "323120");
    ExpectDiagonalOf(second);

    fFaces[5].flags = kQelFaceShown; // there is no room for it
    second.InvalidateFaces();
    second.Update(fMesh, nullptr, 3);
    EXPECT_EQ(Draw(second), "323123");
    fFaces[5].flags = 0;
    first.InvalidateFaces();
    first.Update(fMesh, nullptr, 3);
    EXPECT_EQ(Draw(first), "323120");
    EXPECT_EQ(Draw(second), "323123");
    first.StayInMemory(true);
    first.Update(fMesh, nullptr, 3);
    EXPECT_EQ(Draw(first), "323120");
}

} // namespace
