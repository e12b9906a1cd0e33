#include "math/views/QelViewMatrices.h"

#include <cstring>

#include "MatrixChecks.h"
#include "ReportedMessages.h"
#include "math/shapes/QelPlane.h"
#include "records/QelClipPlaneSettings.h"
#include "records/QelTextureMatProp.h"

TEST(ViewportMatrices, MapClipSpaceToPixelsAndBack) {
    const int32_t viewport[4] = {10, 20, 100, 50};
    const QelSSEMatrix toBuffer = ClipToBuffer(viewport);
    EXPECT_TRUE(Near(toBuffer * Point(-1, -1, -1), Point(10, 20, 0)));
    EXPECT_TRUE(Near(toBuffer * Point(1, 1, 1), Point(110, 70, 1)));
    EXPECT_TRUE(Near(BufferToClip(viewport).value() * Point(110, 20, 1), Point(1, -1, 1)));

    const QelSSEMatrix projection = PerspectiveProjection({-1, 1, -1, 1, 1, 10}).value();
    EXPECT_TRUE(
        Near(ProjectPoint(projection, viewport, Point(10, 0, -10)), Point(110, 45, 1), 1e-4f));

    ReportedMessages reports;
    const int32_t empty[4] = {0, 0, 0, 50};
    EXPECT_FALSE(BufferToClip(empty));
    EXPECT_EQ(reports.Count("The viewport is empty"), 1);
}

TEST(ViewportMatrices, GiveInnerEdgesAsFractions) {
    const QelNormalizedRect edges = QelNormalizedSubRect({100, 0, 200, 400}, {125, 100, 150, 300});
    const float expected[4] = {0.25f, 0.75f, 0.25f, 0.5f};
    EXPECT_TRUE(Near(&edges.left, expected, 4, 1e-6f));
}

TEST(TextureMatrix, IsTheIdentityForAnUnusableSlot) {
    QelTextureMatProp map = {};
    std::strcpy(map.map, "wood.png");
    map.uScale = 2, map.vScale = -1, map.uOffset = 0.5f, map.vOffset = 1;
    EXPECT_TRUE(Near(QelComputeTextureMatrix(&map) * Point(1, 1, 0), Point(2.5f, 0, 0)));

    const auto expectReport = [](const QelTextureMatProp* prop, const char* message) {
        ReportedMessages reports;
        EXPECT_TRUE(Near(QelComputeTextureMatrix(prop), QelSSEMatrix::Identity(), 0));
        EXPECT_EQ(reports.Count(message), 1) << message;
    };
    map.vOffset = INFINITY;
    expectReport(&map, "The texture's offset along v isn't finite");
    map.uScale = 0;
    expectReport(&map, "The texture's scale along u isn't usable");
    map.map[0] = 0;
    expectReport(&map, "The material has no such texture");
    expectReport(nullptr, "There is no texture map");
}

TEST(Reflections, MirrorPointsInAPlane) {
    EXPECT_TRUE(Near(Reflection({0, 1, 0, -1}) * Point(2, 3, 4), Point(2, -1, 4)));

    const float4 n = Normalized(Direction(1, 2, -2)), onPlane = Point(3, -1, 2);
    EXPECT_TRUE(Near(Reflection(PlaneAt(onPlane, n)) * (onPlane + n * 5), onPlane - n * 5));
}

TEST(Reflections, TurnTheTextureLookupWithCameraAndScene) {
    const QelSSEMatrix camera = Translation({0, 0, -5});
    const QelSSEMatrix m = QelComputeReflectionTextureMatrix(camera, Scaling({2, 2, 2}));
    EXPECT_TRUE(Near(m * Point(2, 4, 1), Point(1, -3, 2))); // (1, 2, 3), a quarter turn about x

    // In a y-up scene the turns of the scene and of the lookup add up to half a turn.
    EXPECT_TRUE(
        Near(QelComputeUpReflectionTextureMatrix(camera, 0) * Point(1, 2, -2), Point(1, -2, -3)));

    ReportedMessages reports;
    QelComputeReflectionTextureMatrix(Scaling({0, 1, 1}), camera);
    EXPECT_EQ(reports.Count("The camera's modelview matrix can't be inverted"), 1);
}

TEST(Reflections, MirrorTheCamera) {
    const QelSSEMatrix modelview = Inverse(CameraToWorld({1, 4, 9}, {0, 0, 0}, {0, 1, 0})).value();
    const auto mirrored = QelComputeReflectedCameraModelviewMatrix(modelview, {0, 1, 0, 0});
    ASSERT_TRUE(mirrored);
    EXPECT_TRUE(Near(*mirrored * Point(1, -4, 9), Point(0, 0, 0)));
    EXPECT_TRUE(Near(*mirrored * Direction(0, 1, 0), Direction(0, 0, -1))) << "towards the plane";

    EXPECT_FALSE(QelComputeReflectedCameraModelviewMatrix(modelview, float4(NAN)));
}

TEST(Triangles, GrowByAMarginOnEveryEdge) {
    const QelTrianglePoints triangle = {Point(0, 0, 0), Point(4, 0, 0), Point(0, 3, 0)};
    EXPECT_TRUE(Near(IncenterOf(triangle), Point(1, 1, 0)));
    const auto grown = Inflated(triangle, 0.5f); // the radius grows from 1 to 1.5
    ASSERT_TRUE(grown);
    EXPECT_TRUE(Near((*grown)[0], Point(-0.5f, -0.5f, 0)));
    EXPECT_TRUE(Near((*grown)[1], Point(5.5f, -0.5f, 0)));
    EXPECT_TRUE(Near((*grown)[2], Point(-0.5f, 4, 0)));
}

TEST(Triangles, DoNotGrowWithoutAnAngle) {
    const float4 a = Point(1, 2, 3), b = Point(4, 5, 6);
    for (const QelTrianglePoints& triangle :
         {QelTrianglePoints{a, a, b}, QelTrianglePoints{a, b, b}, QelTrianglePoints{a, a, a}}) {
        ReportedMessages reports;
        EXPECT_FALSE(Inflated(triangle, 1));
        EXPECT_EQ(reports.Count("The triangle has no area"), 1);
    }
}

TEST(CrossSection, PassesTheCentreAlongEachAxis) {
    const QelBoundingBox9 box = {0, 2, 0, 0, 4, 0, 0, 4, 0}; // centre (1, 2, 2), diagonal 6
    for (uint16_t alignment = 0; alignment < 3; ++alignment) {
        QelClipPlaneSettings settings = {};
        settings.alignment = alignment;
        const QelCrossSection section = QelComputeCrossSection(settings, box).value();
        EXPECT_NEAR(std::fabs(section.plane[alignment]), 1, 1e-5f);
        EXPECT_NEAR(DistanceFrom(section.plane, Point(1, 2, 2)), 0, 1e-5f);
        EXPECT_TRUE(Near(section.matrix * Point(-3, 3, 0), section.corners[0]));

        settings.flip = 1;
        EXPECT_TRUE(Near(QelComputeCrossSection(settings, box)->plane, -section.plane));

        // 50 percent of half the diagonal
        settings.offsetPercent = 50;
        float4 onPlane = Point(1, 2, 2);
        onPlane[alignment] += 1.5f;
        EXPECT_NEAR(DistanceFrom(QelComputeCrossSection(settings, box)->plane, onPlane), 0, 1e-5f);
    }
}

TEST(CrossSection, MovesAlongItsTiltedDirection) {
    QelClipPlaneSettings settings = {};
    EXPECT_TRUE(Near(QelCrossSectionDirection(settings), {1, 0, 0}));
    settings.tiltB = 30;
    EXPECT_TRUE(Near(QelCrossSectionDirection(settings), {std::sqrt(0.75f), 0.5f, 0}));
    settings.tiltA = 120; // beyond the side: the height and the other tilt change their signs
    settings.tiltB = 0;
    EXPECT_TRUE(Near(QelCrossSectionDirection(settings), {-0.5f, 0, -std::sqrt(0.75f)}));
}

TEST(CrossSection, ReadsItsOffsetBack) {
    const QelBoundingBox9 box = {0, 2, 1, 0, 4, 2, 0, 4, 2};
    constexpr float kTilts[][2] = {{0, 0}, {0, 30}, {-40, 20}, {120, 0}, {180, 90}, {90, 90}};
    for (uint16_t alignment = 0; alignment < 3; ++alignment) {
        for (const auto& [tiltA, tiltB] : kTilts) {
            QelClipPlaneSettings settings = {};
            settings.alignment = alignment;
            settings.tiltA = tiltA, settings.tiltB = tiltB;
            settings.offsetPercent = -35;
            const QelVector3 offset = QelCrossSectionOffset(box, settings);
            EXPECT_NEAR(QelCrossSectionOffsetPercent(box, settings, offset), -35, 1e-3f)
                << alignment << ' ' << tiltA << ' ' << tiltB;
            EXPECT_EQ(QelCrossSectionOffsetPercent({}, settings, offset), 0);
        }
    }
}

TEST(CrossSection, RefusesAnUnknownAlignment) {
    ReportedMessages reports;
    QelClipPlaneSettings settings = {};
    settings.alignment = 60000;
    EXPECT_FALSE(QelComputeCrossSection(settings, {}));
    EXPECT_EQ(reports.Count("The cross-section has an unknown alignment"), 1);
    EXPECT_TRUE(Near(QelCrossSectionDirection(settings), {0, 0, 0}, 0));
}
