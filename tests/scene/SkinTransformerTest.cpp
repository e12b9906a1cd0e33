#include "scene/skin/QelSkinTransformer.h"

#include <functional>
#include <utility>

#include "PolygonMesh.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "scene/mesh/QelMeshBarycentric.h"
#include "scene/mesh/QelMeshQueries.h"
#include "scene/skin/QelPosedMesh.h"
#include "tests/base/LogCapture.h"

namespace {

// A prepared triangle in the plane z = 0 with two bones. The first one turns it about the x axis,
// so that its front looks along -y; no vertex follows the second.
class SkinTransformerTest : public testing::Test {
protected:
    SkinTransformerTest() {
        fTriangle.SetTexture({{0, 0}, {1, 0}, {0, 1}}, {{0, 1, 2}});
        fTriangle->numBones = 2;
        fTriangle->bones = QelAllocateZeroed<QelMeshBone>(2);
        fTriangle->bones->weightCount = 3;
        fTriangle->bones->weights =
            PolygonMesh::NewArray<QelMeshBoneWeight>({{0, 1}, {1, 1}, {2, 1}});
        EXPECT_EQ(fTriangle.Prepare(), QEL_ERROR_NONE);
        fBones.boneMatrices = fPose;
        fNode.boneInformation = &fBones;
        fNode.timestamp = 5;
    }

    static void ExpectVector(const QelVector3& v, float x, float y, float z) {
        EXPECT_NEAR(v.x, x, 1e-5f);
        EXPECT_NEAR(v.y, y, 1e-5f);
        EXPECT_NEAR(v.z, z, 1e-5f);
    }

    PolygonMesh fTriangle{{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}}};
    QelMatrix fPose[2] = {{{1, 0, 0, 0, 0, 0, 1, 0, 0, -1, 0, 0, 0, 0, 7, 1}}, kQelIdentity};
    QelDLBoneInformation fBones = {};
    QelDLNode fNode = {};
};

TEST_F(SkinTransformerTest, StreamsHoldTheBentMesh) {
    const QelSkinTransformer skin(fTriangle.Get(), &fNode, kQelSkinVertexStreams);
    ASSERT_TRUE(skin.HasSkinnedStreams());
    ExpectVector(skin.GetSkinnedVertices()[2], 0, 0, 8);
    ExpectVector(skin.GetSkinnedNormals()[2], 0, -1, 0);
    ExpectVector(skin.GetSkinnedTangents()[2], 1, 0, 0);
    ExpectVector(skin.GetSkinnedBinormals()[2], 0, 0, 1);
}

TEST_F(SkinTransformerTest, BendsNothingWithoutVertices) {
    const int32_t vertices = std::exchange(fTriangle->vertices, -1); // a damaged count
    EXPECT_EQ(QelPosedMesh(*fTriangle, &fNode).normals.size(), 3u);
    fTriangle->vertices = vertices;
}

TEST_F(SkinTransformerTest, AnswersForSinglePoints) {
    QelSkinTransformer skin(fTriangle.Get(), &fNode, 0);
    ExpectVector(skin.GetFaceNormal(0), 0, -1, 0);
    ASSERT_TRUE(skin.BuildFaceNormalStream());
    ExpectVector(skin.GetFaceNormal(0), 0, -1, 0);

    const struct {
        std::function<float4()> ask;
        const char* report;
        float4 answer;
    } cases[] = {
        {[&] { return skin.SkinPoint(float4(1), 3); }, "There is no such vertex", {0, 0, 0, 1}},
        {[&] { return skin.SkinNormal(float4(1), -1); }, "There is no such vertex", float4(0)},
        {[&] { return ToDirection(skin.GetFaceNormal(1)); }, "There is no such face", {0, 0, 1, 0}},
        {[&] { return float4(skin.GetSkinnedNormals() != nullptr); },
         "There is no such skinned stream", float4(0)},
    };
    for (const auto& c : cases) {
        LogCapture log;
        const float4 outside = c.ask();
        EXPECT_TRUE(log.Contains(c.report));
        for (int i = 0; i < 4; ++i)
            EXPECT_EQ(outside[i], c.answer[i]) << c.report;
    }
}

TEST_F(SkinTransformerTest, TellsWhatChanged) {
    const QelSkinTransformer skin(fTriangle.Get(), &fNode, kQelSkinVertexStreams);
    const QelMesh other = {};
    const auto changes = [&](const QelMesh* mesh, uint32_t streams) {
        return skin.GetChangeFlags(mesh, &fNode, streams);
    };
    EXPECT_EQ(changes(fTriangle.Get(), kQelSkinVertexStreams), 0u);
    EXPECT_EQ(changes(fTriangle.Get(), 0), kQelSkinOtherStreams);
    fNode.timestamp = 6;
    EXPECT_EQ(changes(fTriangle.Get(), kQelSkinVertexStreams), kQelSkinOtherPose);
    EXPECT_EQ(changes(&other, kQelSkinVertexStreams), kQelSkinOtherPose | kQelSkinOtherMeshOrNode);

    fPose[1] = {}; // can't be inverted
    const QelSkinTransformer invalid(fTriangle.Get(), &fNode, kQelSkinVertexStreams);
    EXPECT_FALSE(invalid.IsValid());
    EXPECT_EQ(invalid.GetChangeFlags(fTriangle.Get(), &fNode, 0), 7u);
}

// Picking sees the mesh as it is drawn.
TEST_F(SkinTransformerTest, QueriesSeeTheBentMesh) {
    const float4 origin(0.25f, -5, 7.25f, 1), direction(0, 1, 0, 0);
    EXPECT_FALSE(QelMeshIntersectRayNearest(*fTriangle, kQelIdentity, origin, direction));
    const QelSkinTransformer skin(fTriangle.Get(), &fNode, 0);
    const auto hit =
        QelMeshIntersectRayNearest(*fTriangle, kQelIdentity, origin, direction, skin.IfValid());
    ASSERT_TRUE(hit);
    ExpectVector(ToVector3(*hit), 0.25f, 0, 7.25f);

    // A view along y, with z up, from -1 to 1 around the triangle's first corner.
    const QelSSEMatrix view = {{{1, 0, 0, 0}, {0, 0, 1, 0}, {0, 1, 0, 0}, {0, -7, 0, 1}}};
    const auto weights =
        QelMeshComputeFaceBarycentric(view, *fTriangle, 0, {0.625f, 0.25f, 0, 1}, skin.IfValid());
    ASSERT_TRUE(weights);
    ExpectVector(*weights, 0.25f, 0.25f, 0.5f);
}

} // namespace
