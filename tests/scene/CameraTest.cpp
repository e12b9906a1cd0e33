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
    const QelPositionRecord turned = QelPositionRecordTurnAround(start);
    const QelSSEMatrix before = ToMatrix(start), after = ToMatrix(turned);
    EXPECT_NEAR(Dot3(before.columns[2], after.columns[2]), -1, 1e-4f);
    EXPECT_NEAR(Dot3(before.columns[1], after.columns[1]), 1, 1e-4f);
    const QelPositionRecord back = QelPositionRecordTurnAround(turned);
    EXPECT_NEAR(back.yAngle, 20, 1e-2f);
    EXPECT_FLOAT_EQ(back.z, 3);
}

} // namespace
