#include "gl/passes/shadows/QelLightView.h"

#include <gtest/gtest.h>

#include <cmath>

// A penumbra is round on the map, and must be round in the scene.
TEST(LightView, ShowsALongSceneWithoutStretchingIt) {
    QelGLCachedLight sun;
    sun.light.type = kQelLightInfinite;
    sun.position = {0.1f, 1, 0.2f, 0};
    QelShadowBounds bounds;
    bounds.casters.min = bounds.receivers.min = {-10, 0, -1, 1};
    bounds.casters.max = bounds.receivers.max = {10, 1, 1, 1};
    const auto view = QelLookFromLight(sun, 0, bounds);
    ASSERT_TRUE(view);
    EXPECT_FLOAT_EQ(std::fabs(view->projection.columns[0].x),
                    std::fabs(view->projection.columns[1].y));
    EXPECT_GT(view->width, 20);
}
