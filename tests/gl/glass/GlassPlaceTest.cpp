#include "gl/glass/QelGlassPlace.h"

#include <gtest/gtest.h>

#include "math/matrix/QelMatrix.h"

namespace {

// A ball in the view of an eye that looks along -z with a right angle.
QelGlassPlace Ball(const QelVector3& centre, float radius) {
    const QelBoundingBox9 box = {-radius, radius, 0, -radius, radius, 0, -radius, radius, 0};
    QelSSEMatrix eyeToClip = QelSSEMatrix::Identity(); // from 1 to 100
    eyeToClip.columns[2] = float4(0, 0, -101.0f / 99, -1);
    eyeToClip.columns[3] = float4(0, 0, -200.0f / 99, 0);
    return QelFindGlassPlace(box, Translation(centre), eyeToClip);
}

TEST(GlassPlace, TellsWhatIsSeenThroughABall) {
    const QelGlassPlace ball = Ball({0, 0, -10}, 1);
    ASSERT_TRUE(ball.IsKnown());
    const struct {
        QelVector3 centre;
        float ior;
        bool isShown;
    } others[] = {
        {{0, 0, -20}, 1.5f, true},    {{4, 0, -13}, 1.5f, true},   {{4, 0, -10}, 1.5f, false},
        {{4, 0, -9}, 1.5f, false},    {{0, 30, -10}, 1.5f, false}, {{4, 0, -10}, 2.5f, true},
        {{1.5f, 0, -10}, 1.5f, true}, // touches it
    };
    for (const auto& other : others)
        EXPECT_EQ(ball.Shows(Ball(other.centre, 1), other.ior, false), other.isShown)
            << other.centre.x << " " << other.centre.z << " " << other.ior;
    EXPECT_TRUE(ball.Shows({}, 1.5f, false)) << "nobody knows where it is";
}

TEST(GlassPlace, IsUnknownAroundTheEye) {
    EXPECT_FALSE(Ball({0, 0, -1}, 2).IsKnown());
    EXPECT_FALSE(Ball({0, 0, -1.5f}, 1).IsKnown()) << "cut by the near plane";
}

} // namespace
