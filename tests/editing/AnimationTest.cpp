#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "editing/animation/QelAnimationFrames.h"
#include "editing/animation/QelAnimationNodes.h"
#include "math/matrix/QelMatrix.h"
#include "scene/lists/QelRecordList.h"
#include "tests/base/LogCapture.h"
#include "tests/scene/HostMemory.h"

namespace {

class AnimationTest : public testing::Test {
protected:
    AnimationTest() : fNode(QelCreateAnimation()) {}
    ~AnimationTest() override {
        QelReleaseRecords(&fNode);
        EXPECT_EQ(fMemory.BlocksOut(), 0u);
    }

    QelAnimationKey* AddTrack(int kind, int keyCount) {
        QelAnimationTrack* track = QelCreateAnimationTrack(0, keyCount);
        QelAnimationSetTrack(kind, fNode, track);
        return track->keys;
    }

    QelMatrix Evaluate(int frame, const QelVector3& pivot = {}) const {
        return QelAnimationEvaluateFrame(*fNode, frame, pivot);
    }

    HostMemory fMemory;
    QelAnimation* fNode;
};

TEST_F(AnimationTest, ANodeWithoutKeysStandsStill) {
    AddTrack(kQelPositionTrack, 0);
    EXPECT_TRUE(IsIdentity(Evaluate(2, {3, 4, 5})));
}

TEST_F(AnimationTest, FramesOutsideTheKeysTakeTheNearest) {
    QelAnimationKey* keys = AddTrack(kQelPositionTrack, 3);
    for (int i = 0; i < 3; ++i)
        keys[i].value = {float(i), 0, 0};
    EXPECT_EQ(Evaluate(1)[12], 1);
    EXPECT_EQ(Evaluate(7)[12], 2);
    EXPECT_EQ(Evaluate(-5)[12], 0);
}

TEST_F(AnimationTest, ScalesAboutThePivot) {
    AddTrack(kQelScaleTrack, 1)->value = {2, 2, 2};
    AddTrack(kQelPositionTrack, 1)->value = {0, 0, 10};
    const QelVector3 p = TransformPoint(Evaluate(0, {1, 0, 0}), {1, 1, 0});
    EXPECT_FLOAT_EQ(p.x, 1);
    EXPECT_FLOAT_EQ(p.y, 2);
    EXPECT_FLOAT_EQ(p.z, 10);
}

TEST_F(AnimationTest, AnAngleAndItsQuaternionTurnAlike) {
    QelAnimationKey* keys = AddTrack(kQelRotationTrack, 2);
    keys[0].value = {0, 0, 1};
    keys[0].angle = std::numbers::pi_v<float> / 2;
    keys[1].useQuaternion = 1;
    keys[1].quaternion = {std::sqrt(0.5f), 0, 0, std::sqrt(0.5f)};
    EXPECT_LT(DistanceSquared(Evaluate(0), Evaluate(1)), 1e-10f);
    EXPECT_NEAR(Evaluate(0)[1], -1, 1e-5f) << "stored animations turn the x axis to -y";

    keys[1].quaternion = {};
    EXPECT_TRUE(IsIdentity(Evaluate(1))); // and not NaN
}

TEST_F(AnimationTest, WritesAMatrixThatItReadsBack) {
    for (int kind : {kQelPositionTrack, kQelRotationTrack, kQelScaleTrack})
        AddTrack(kind, 2);
    const QelSSEMatrix m = Translation({1, 2, 3}) * RotationZ(0.5236f) * Scaling({2, 2, 2});

    for (const QelVector3& mirror : {QelVector3{1, 1, 1}, {-1, 1, 1}, {1, -1, 1}, {-1, -1, -1}}) {
        const QelSSEMatrix mirrored = Scaling(mirror) * m;
        QelAnimationSetKeyFromMatrix(mirrored, 1, fNode);
        EXPECT_LT(DistanceSquared(Evaluate(1), mirrored), 1e-8f);
    }
    QelAnimationSetKeyFromMatrix(m, 2, fNode); // no such frame
    QelAnimationSetKeyFromMatrix(m, -1, fNode);
    EXPECT_EQ(Evaluate(0)[12], 0);
}

TEST_F(AnimationTest, ATrackReplacesTheOneBefore) {
    AddTrack(kQelRotationTrack, 4);
    AddTrack(kQelRotationTrack, 2);
    EXPECT_EQ(fMemory.BlocksOut(), 3u); // node, track, keys
    EXPECT_EQ(fNode->tracks[1]->keyCount, 2);
    QelAnimationSetTrack(kQelRotationTrack, fNode, nullptr); // as after a track without memory
    EXPECT_EQ(fNode->tracks[1], nullptr);

    LogCapture log;
    QelAnimationTrack* stray = QelCreateAnimationTrack(0, 1);
    QelAnimationSetTrack(21, fNode, stray);
    EXPECT_FALSE(log.IsEmpty());
    QelAppendRecord(&fNode->tracks[22], stray); // a slot of no kind, released all the same
}

TEST_F(AnimationTest, ACopyOwnsItsTracksOrNothing) {
    AddTrack(kQelPositionTrack, 2)[1].value = {7, 0, 0};
    AddTrack(20, 1);
    fNode->next = fNode; // must not be taken over

    QelAnimation copy;
    QelCopyAnimation(&copy, *fNode);
    EXPECT_EQ(copy.next, nullptr);
    ASSERT_TRUE(copy.tracks[0] && copy.tracks[20]);
    EXPECT_NE(copy.tracks[0]->keys, fNode->tracks[0]->keys);
    EXPECT_EQ(copy.tracks[0]->keys[1].value.x, 7);
    QelFreeAnimationTracks(&copy);

    for (int allocations = 0; allocations < 4; ++allocations) {
        fMemory.FailAfter(allocations);
        EXPECT_THROW(QelCopyAnimation(&copy, *fNode), qel_exception) << allocations;
        EXPECT_EQ(fMemory.BlocksOut(), 5u) << allocations;
    }
    fNode->next = nullptr;
}

TEST_F(AnimationTest, NodesAreLinkedBeforeAnId) {
    QelAnimation* third = QelCreateAnimation();
    QelAnimation* second = QelCreateAnimation();
    memset(third->id, '3', 36);
    QelInsertAnimationBeforeId(fNode, "unknown", third);
    QelInsertAnimationBeforeId(fNode, third->id, second);
    EXPECT_EQ(fNode->next, second);
    EXPECT_EQ(second->next, third);

    fNode->nodeId = 3;
    second->nodeId = kQelNoAnimationNodeId;
    third->nodeId = 5;
    EXPECT_EQ(QelAnimationMaxNodeId(fNode), 5u);
    EXPECT_EQ(QelAnimationMaxNodeId(nullptr), 0u);
}

} // namespace
