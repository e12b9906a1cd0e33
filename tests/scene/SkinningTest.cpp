#include <gtest/gtest.h>

#include <vector>

#include "math/matrix/QelMatrix.h"
#include "scene/skin/QelDLSkinning.h"
#include "tests/base/LogCapture.h"

namespace {

// Bone b moves points by b + 1 along x; three vertices lie on the x axis.
class SkinningTest : public testing::Test {
protected:
    SkinningTest() {
        for (int b = 0; b < 5; ++b) {
            fPose.push_back(kQelIdentity);
            fPose[b][12] = b + 1.0f;
        }
        fMesh.vertices = fMesh.normals = 3;
        fMesh.vertex = fPositions;
        fMesh.normal = fNormals;
        fMesh.numBones = 5;
        fMesh.bones = fBones;
    }

    // The bones from 0 on pull at the vertex with these weights.
    void Pull(int vertex, const std::vector<float>& weights) {
        for (size_t b = 0; b < weights.size(); ++b) {
            fWeights[b].push_back({vertex, weights[b]});
            fBones[b].weights = fWeights[b].data();
            fBones[b].weightCount = static_cast<int32_t>(fWeights[b].size());
        }
    }

    float SkinnedX(int vertex) {
        return QelDLSkinVertex(fMesh, fPose.data(), QelDLBuildVertexWeights(fMesh), vertex).x;
    }

    QelMesh fMesh = {};
    QelVector3 fPositions[3] = {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}};
    QelVector3 fNormals[3] = {{1, 0, 0}, {1, 0, 0}, {0, 1, 0}};
    QelMeshBone fBones[5] = {};
    std::vector<QelMeshBoneWeight> fWeights[5];
    std::vector<QelMatrix> fPose;
};

TEST_F(SkinningTest, BlendsUpToFourBones) {
    Pull(0, {0.25f, 0.75f});
    Pull(1, {0.5f, 0.3f, 0.1f, 0.4f});
    Pull(2, {0.2f, 0.2f, 0.2f, 0.2f, 0.2f});
    EXPECT_FLOAT_EQ(SkinnedX(0), 0.25f * 1 + 0.75f * 2);
    EXPECT_FLOAT_EQ(SkinnedX(1), 10 + 0.5f * 1 + 0.3f * 2 + 0.1f * 3 + 0.1f * 4);
    EXPECT_FLOAT_EQ(SkinnedX(2), 20 + 1) << "five bones: the first one alone";
}

TEST_F(SkinningTest, DamagedWeightsLeaveEverythingToTheFirstBone) {
    Pull(0, {0, 1});
    Pull(3, {1});
    fMesh.normals = 3;
    fMesh.vertices = 2;
    QelVector3 positions[3];
    QelVector3 normals[3];
    QelMesh out = {};
    out.vertex = positions;
    out.normal = normals;
    LogCapture log;
    QelDLSkinMesh(fMesh, fPose.data(), &out);
    EXPECT_TRUE(log.Contains("A bone refers to a vertex that doesn't exist"));
    EXPECT_EQ(positions[0].x, 1);
    EXPECT_EQ(positions[1].x, 11);
    EXPECT_EQ(normals[2].y, 1);

    fBones[0].weights = nullptr; // counted, but never delivered
    positions[1] = {};
    QelDLSkinMesh(fMesh, fPose.data(), &out);
    EXPECT_EQ(positions[1].x, 11);
}

TEST_F(SkinningTest, NormalsUseTheInverseTranspose) {
    fPose[0] = Scaling({2, 1, 1});
    const QelDLBoneMatrices bones = QelDLPrepareBoneMatrices(fPose.data(), 5);
    ASSERT_EQ(bones.normals.size(), 5u);
    const QelDLInfluence first = {0, 1};
    const float4 skinned = QelDLSkinPoint(float4(1, 1, 0, 0), bones.normals.data(), {&first, 1});
    EXPECT_NEAR(skinned.x, 0.5f, 1e-6f);
    EXPECT_NEAR(skinned.y, 1, 1e-6f);

    fPose[3] = {};
    EXPECT_TRUE(QelDLPrepareBoneMatrices(fPose.data(), 5).points.empty());
    EXPECT_TRUE(QelDLPrepareBoneMatrices(fPose.data(), 65537).points.empty());
}

TEST_F(SkinningTest, BoxHoldsThePose) {
    const QelBoundingBox9 box =
        QelDLComputeSkinnedMeshBoundingBox(fMesh, Scaling({2, 2, 2}), fPose.data());
    EXPECT_EQ(box.xMin, 2);
    EXPECT_EQ(box.xMax, 42);
    EXPECT_EQ(box.xCentre, 22);

    fPose[0][12] = 1e9f;
    LogCapture log;
    QelDLComputeSkinnedMeshBoundingBox(fMesh, kQelIdentity, fPose.data());
    EXPECT_TRUE(log.Contains("A coordinate is far too large"));
}

} // namespace
