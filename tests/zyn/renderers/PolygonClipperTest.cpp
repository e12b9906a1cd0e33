/*
 * Clips one right triangle against planes and checks how many vertices remain, where they lie and
 * that attributes follow positions. Each test starts from a fresh Triangle(), since
 * clipAgainstPlane changes the polygon in place and its result feeds the next call.
 */
#include "zyn/renderers/PolygonClipper.h"

#include <gtest/gtest.h>

namespace {

using namespace ZYN;

// A right triangle whose attributes are its positions.
PolygonClipper Triangle() {
    const float4 corners[] = {{0, 0, 0, 1}, {2, 0, 0, 1}, {0, 2, 0, 1}};
    PolygonClipper clipper(10);
    clipper.setTriangle(corners, corners);
    return clipper;
}

TEST(PolygonClipper, KeepsWhatLiesOnTheNormalsSide) {
    struct {
        float mfX; // the plane's place
        float mfSide;
        // At x = 1 the positive side keeps a small triangle, while the negative side keeps (0, 0),
        // (1, 0), (1, 1) and (0, 2), thus 4 vertices. At x = 2 only a corner touches the plane,
        // which still leaves 3.
        int mnVertices;
    } const cases[] = {{-1, 1, 3}, {0, 1, 3}, {1, 1, 3}, {1, -1, 4}, {2, 1, 3}, {3, 1, 0}};
    for (const auto& c : cases) {
        PolygonClipper clipper = Triangle();
        const float4 point(c.mfX, 5, 0, 1), normal(c.mfSide, 0, 0, 0);
        EXPECT_EQ(clipper.clipAgainstPlane(point, normal), c.mnVertices > 0);
        ASSERT_EQ(clipper.size(), c.mnVertices) << c.mfX;
        for (int i = 0; i < clipper.size(); ++i) {
            EXPECT_GE(Dot4(clipper.getPosition(i) - point, normal), 0);
            EXPECT_EQ(clipper.getAttribute(i).y, clipper.getPosition(i).y);
        }
    }
    PolygonClipper clipper = Triangle();
    EXPECT_FALSE(clipper.clipAgainstPlane({9, 0, 0, 1}, {1, 0, 0, 0}));
    // This plane would keep the whole triangle, so the answer is false only because the polygon is
    // already empty.
    EXPECT_FALSE(clipper.clipAgainstPlane({0, 0, 0, 1}, {1, 0, 0, 0})); // nothing left to clip
}

TEST(PolygonClipper, AnEdgeAlongThePlaneCrossesItInTheMiddle) {
    const PolygonClipper clipper = Triangle();
    float4 position, attribute;
    clipper.edgePoint({0.5f, 0, 0, 1}, {1, 0, 0, 0}, 0, 1, &position, &attribute);
    EXPECT_EQ(position.x, 0.5f);
    EXPECT_EQ(attribute.x, 0.5f);
    // Both ends of the edge lie on the plane, so their distances give no ratio to divide by. The
    // middle of x = 0 and x = 2 is expected instead.
    clipper.edgePoint({0, 0, 0, 1}, {0, 1, 0, 0}, 0, 1, &position, &attribute);
    EXPECT_EQ(position.x, 1);
}

TEST(PolygonClipper, GrowsWithEachPlane) {
    PolygonClipper clipper = Triangle();
    for (int i = 0; i < 40; ++i) {
        // 40 steps of 0.157 make about one full turn. The planes touch a circle of radius 0.5 that
        // fits inside the triangle, so they keep cutting corners until there are more than the 10
        // given to the constructor.
        const float angle = 0.157f * i;
        const float4 out(std::cos(angle), std::sin(angle), 0, 0);
        clipper.clipAgainstPlane(float4(0.6f, 0.6f, 0, 1) + out * 0.5f, -out);
    }
    EXPECT_GT(clipper.size(), 10);
}

} // namespace
