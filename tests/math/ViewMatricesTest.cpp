#include "math/matrix/QelViewMatrices.h"

#include <cstring>

#include "ReportedMessages.h"
#include "SSEChecks.h"
#include "math/shapes/QelFrustum.h"
#include "records/QelClipPlaneSettings.h"
#include "records/QelTextureMatProp.h"
#include "records/engine/QelErrorCode.h"

TEST(ViewportMatrices, MapClipSpaceToPixelsAndBack) {
    const int32_t viewport[4] = {10, 20, 100, 50};
    QelSSEMatrix toBuffer, toClip;
    QelSSEMatrixClipToBuffer(&toBuffer, viewport);
    EXPECT_TRUE(Near(toBuffer * Point(-1, -1, -1), Point(10, 20, 0)));
    EXPECT_TRUE(Near(toBuffer * Point(1, 1, 1), Point(110, 70, 1)));
    QelSSEMatrixBufferToClip(&toClip, viewport);
    EXPECT_TRUE(Near(toClip * Point(110, 20, 1), Point(1, -1, 1)));

    QelSSEMatrix projection;
    ASSERT_TRUE(QelSSEMatrixProjection(&projection, -1, 1, -1, 1, 1, 10, false));
    EXPECT_TRUE(Near(QelSSEProjectPoint(projection, viewport, Point(10, 0, -10)), Point(110, 45, 1),
                     1e-4f));

    ReportedMessages reports;
    const int32_t empty[4] = {0, 0, 0, 50};
    QelSSEMatrixBufferToClip(&toClip, empty);
    EXPECT_EQ(reports.Count("Cannot invert Buffer To Clip matrix!"), 1);
}

TEST(ViewportMatrices, GiveInnerEdgesAsFractions) {
    float edges[4];
    QelNormalizedSubRect(edges, {100, 0, 200, 400}, {125, 100, 150, 300});
    const float expected[4] = {0.25f, 0.75f, 0.25f, 0.5f};
    EXPECT_TRUE(Near(edges, expected, 4, 1e-6f));
}

TEST(TextureMatrix, IsTheIdentityForAnUnusableSlot) {
    QelTextureMatProp map = {};
    std::strcpy(map.map, "wood.png");
    map.uScale = 2, map.vScale = -1, map.uOffset = 0.5f, map.vOffset = 1;
    QelSSEMatrix m;
    QelComputeTextureMatrix(&m, &map);
    EXPECT_TRUE(Near(m * Point(1, 1, 0), Point(2.5f, 0, 0)));

    const auto expectReport = [&m](const QelTextureMatProp* prop, const char* message) {
        ReportedMessages reports;
        QelComputeTextureMatrix(&m, prop);
        EXPECT_EQ(reports.Count(message), 1) << message;
        EXPECT_TRUE(Near(m, QelSSEMatrix::Identity(), 0));
    };
    map.vOffset = INFINITY;
    expectReport(&map, "Bad Voffset value!");
    map.uScale = 0;
    expectReport(&map, "Bad Uscale value!");
    map.map[0] = 0;
    expectReport(&map, "Error - the texture does not exist in this material");
    expectReport(nullptr, "Error - QelTextureMatProp ptr is NULL");
}

TEST(Reflections, MirrorPointsInAPlane) {
    QelSSEMatrix m;
    QelSSEMatrixReflection(&m, Point(0, 1, 0), Direction(0, 1, 0));
    EXPECT_TRUE(Near(m * Point(2, 3, 4), Point(2, -1, 4)));

    const float4 n = QelSSENormalizedOrZero(Direction(1, 2, -2));
    const float4 onPlane = Point(3, -1, 2);
    float4 plane, mirrored;
    QelSSEPlaneFromPointNormal(&plane, onPlane, n);
    QelSSEReflectPointInPlane(&mirrored, onPlane + n * 5, plane);
    EXPECT_TRUE(Near(mirrored, onPlane - n * 5));
    QelSSEMatrixReflection(&m, onPlane, n);
    EXPECT_TRUE(Near(m * (onPlane + n * 5), mirrored));
}

TEST(Reflections, TurnTheTextureLookupWithCameraAndScene) {
    const QelSSEMatrix camera = QelSSEMatrix::Translation(0, 0, -5);
    QelSSEMatrix m, up;
    QelComputeReflectionTextureMatrix(&m, camera, QelSSEMatrix::Scaling(2, 2, 2));
    EXPECT_TRUE(Near(m * Point(2, 4, 1), Point(1, -3, 2))); // (1, 2, 3), a quarter turn about x

    // In a y-up scene the turns of the scene and of the lookup add up to half a turn.
    QelComputeUpReflectionTextureMatrix(&up, camera, 0);
    EXPECT_TRUE(Near(up * Point(1, 2, -2), Point(1, -2, -3)));

    ReportedMessages reports;
    QelComputeReflectionTextureMatrix(&m, QelSSEMatrix::Scaling(0, 1, 1), camera);
    EXPECT_EQ(reports.Count("Cannot invert iCameraModelViewMatrix!"), 1);
    EXPECT_EQ(reports.Count("[ invertOK ]"), 1);
}

TEST(Reflections, MirrorTheCamera) {
    QelSSEMatrix camera, modelview, mirrored;
    QelSSEMatrixLookAt(&camera, Point(1, 4, 9), Point(0, 0, 0), Direction(0, 1, 0));
    ASSERT_TRUE(QelSSEMatrixInvert(camera, &modelview, 1e-6f));
    QelComputeReflectedCameraModelviewMatrix(&mirrored, modelview, {0, 1, 0, 0});
    EXPECT_TRUE(Near(mirrored * Point(1, -4, 9), Point(0, 0, 0)));
    EXPECT_TRUE(Near(mirrored * Direction(0, 1, 0), Direction(0, 0, -1))) << "towards the plane";

    EXPECT_THROW(QelComputeReflectedCameraModelviewMatrix(&mirrored, modelview, float4(NAN)),
                 QelErrorCode);
}

TEST(Planes, GoFromEquationsToPointsAndBack) {
    for (const float4& equation : {float4(0, 0, -2, 6), float4(0, 3, 0, 1), float4(2, 0, 0, 1)}) {
        float4 point, normal, plane;
        ASSERT_TRUE(QelSSEPlanePointNormal(&point, &normal, equation));
        QelSSEPlaneFromPointNormal(&plane, point, normal);
        EXPECT_TRUE(Near(plane, equation / float4(std::sqrt(Dot3(equation, equation)))));
    }
    float4 point, normal;
    EXPECT_FALSE(QelSSEPlanePointNormal(&point, &normal, {0, 0, 0, 5}));
    EXPECT_TRUE(Near(normal, float4(0.0f), 0));

    float4 plane(7.0f);
    EXPECT_FALSE(QelPlaneFromPoints(&plane, Point(0, 0, 0), Point(1, 1, 1), Point(2, 2, 2)));
    EXPECT_TRUE(Near(plane, float4(7.0f), 0));
    EXPECT_TRUE(QelPlaneFromPoints(&plane, Point(0, 0, 3), Point(2, 0, 3), Point(0, 2, 3)));
    EXPECT_TRUE(Near(plane, float4(0, 0, 1, -3)));
}

TEST(Triangles, GrowByAMarginOnEveryEdge) {
    const float4 triangle[3] = {Point(0, 0, 0), Point(4, 0, 0), Point(0, 3, 0)};
    float4 centre, grown[3];
    QelSSETriangleIncenter(&centre, triangle);
    EXPECT_TRUE(Near(centre, Point(1, 1, 0)));
    QelSSETriangleInflate(grown, triangle, 0.5f); // the radius grows from 1 to 1.5
    EXPECT_TRUE(Near(grown[0], Point(-0.5f, -0.5f, 0)));
    EXPECT_TRUE(Near(grown[1], Point(5.5f, -0.5f, 0)));
    EXPECT_TRUE(Near(grown[2], Point(-0.5f, 4, 0)));
}

TEST(Triangles, StopGrowingWithoutAnAngle) {
    const float4 a = Point(1, 2, 3), b = Point(4, 5, 6);
    const float4 triangles[][3] = {{a, a, b}, {a, b, b}, {a, a, a}};
    for (const auto& triangle : triangles) {
        ReportedMessages reports;
        float4 grown[3] = {float4(0.0f), float4(0.0f), float4(0.0f)};
        QelSSETriangleInflate(grown, triangle, 1);
        EXPECT_EQ(reports.Count("Bad Input Triangle"), 1);
        EXPECT_TRUE(Near(grown[0], float4(0.0f), 0));
    }
}

TEST(CrossSection, PassesTheCentreAlongEachAxis) {
    const QelBoundingBox9 box = {0, 2, 0, 0, 4, 0, 0, 4, 0}; // centre (1, 2, 2), diagonal 6
    for (uint16_t alignment = 0; alignment < 3; ++alignment) {
        QelClipPlaneSettings settings = {};
        settings.alignment = alignment;
        float4 plane, flipped, corners[4];
        QelSSEMatrix frame;
        QelComputeCrossSectionMatrix(&plane, corners, settings, box, &frame, nullptr);
        EXPECT_NEAR(std::fabs(plane[alignment]), 1, 1e-5f);
        EXPECT_NEAR(QelPlaneDistance(plane, Point(1, 2, 2)), 0, 1e-5f);
        EXPECT_TRUE(Near(frame * Point(-3, 3, 0), corners[0]));

        settings.flip = 1;
        QelComputeCrossSectionMatrix(&flipped, nullptr, settings, box, nullptr, nullptr);
        EXPECT_TRUE(Near(flipped, -plane));

        // 50 percent of half the diagonal
        settings.offsetPercent = 50;
        QelComputeCrossSectionMatrix(&plane, nullptr, settings, box, nullptr, nullptr);
        float4 onPlane = Point(1, 2, 2);
        onPlane[alignment] += 1.5f;
        EXPECT_NEAR(QelPlaneDistance(plane, onPlane), 0, 1e-5f);
    }
}

TEST(CrossSection, MovesAlongItsTiltedDirection) {
    QelClipPlaneSettings settings = {};
    float4 offset;
    QelComputeCrossSectionOffset(&offset, settings);
    EXPECT_TRUE(Near(offset, Direction(1, 0, 0)));

    settings.tiltB = 30;
    QelComputeCrossSectionOffset(&offset, settings);
    EXPECT_TRUE(Near(offset, Direction(std::sqrt(0.75f), 0.5f, 0)));
    settings.tiltA = 120; // beyond the side: the height and the other tilt change their signs
    settings.tiltB = 0;
    QelComputeCrossSectionOffset(&offset, settings);
    EXPECT_TRUE(Near(offset, Direction(-0.5f, 0, -std::sqrt(0.75f))));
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
            QelVector3 offset;
            QelComputeCrossSectionOffsetVector(box, settings, &offset);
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
    float4 plane(1.0f), offset;
    QelComputeCrossSectionMatrix(&plane, nullptr, settings, {}, nullptr, nullptr);
    EXPECT_TRUE(Near(plane, float4(0.0f), 0));
    EXPECT_EQ(reports.Count(" Bad crossection alignment mode! "), 1);
    QelComputeCrossSectionOffset(&offset, settings);
    EXPECT_TRUE(Near(offset, float4(0.0f), 0));
}

TEST(CrossSection, CutsABoxLargerThanTheOneGiven) {
    float4 triangles[12];
    int count = 0;
    const QelBoundingBox9 box = {0, 4, 2, 0, 4, 2, 0, 4, 2};
    ASSERT_TRUE(QelSSEBoxSliceWithPlane(triangles, &count, 12, {0, 0, 1, -2}, box));
    QelSSEBoundingBox section;
    section.SetFromPoints({triangles, size_t(3 * count)});
    EXPECT_TRUE(Near(section.min, Point(-2, -2, 2)));
    EXPECT_TRUE(Near(section.max, Point(7, 7, 2)));
}
