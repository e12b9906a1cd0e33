#include <gtest/gtest.h>

#include "math/matrix/QelMatrix.h"
#include "scene/camera/QelCameras.h"

namespace {

TEST(Camera, FocalLengthBelongsToTheShorterSide) {
    EXPECT_NEAR(QelFocalLengthFromFOV(42, 100, 100), 46.89f, 0.01f);
    EXPECT_NEAR(QelFocalLengthFromFOV(42, 100, 200), 46.89f, 0.01f);
    EXPECT_NEAR(QelFocalLengthFromFOV(42, 200, 100), 19.99f, 0.01f);
    for (float height : {50.0f, 100.0f, 200.0f})
        EXPECT_NEAR(QelFOVFromFocalLength(QelFocalLengthFromFOV(42, 100, height), 100, height), 42,
                    1e-3f);
}

TEST(Camera, TurningAroundLooksBackwards) {
    const QelPositionRecord start = {1, 2, 3, 10, 20, 30};
    QelPositionRecord position = start;
    QelPositionRecordTurnAround(&position);
    const float4 before = QelPositionForward(start), after = QelPositionForward(position);
    EXPECT_NEAR(Dot3(before, after), -1, 1e-4f);
    EXPECT_NEAR(Dot3(QelPositionUp(start), QelPositionUp(position)), 1, 1e-4f);
    QelPositionRecordTurnAround(&position);
    EXPECT_NEAR(position.yAngle, 20, 1e-2f);
    EXPECT_FLOAT_EQ(position.z, 3);
}

TEST(Camera, ShortVectorsTakeTheFallback) {
    const QelVector3 up = {0, 5, 0};
    QelVector3 out;
    EXPECT_TRUE(QelVec3NormalizeOr({0, 0, 4}, &out, &up, 1e-6f));
    EXPECT_FLOAT_EQ(out.z, 1);
    EXPECT_FALSE(QelVec3NormalizeOr({0, 0, 0}, &out, &up, 1e-6f));
    EXPECT_EQ(out.y, 5);
    EXPECT_FALSE(QelVec3NormalizeOr({0, 0, 0}, &out, nullptr, 0));
    EXPECT_EQ(out.y, 0);
}

} // namespace
