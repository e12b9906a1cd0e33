#include "gl/texturespace/QelUVFaces.h"

#include "gl/camera/QelGLCamera.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/texturespace/QelPaintedMesh.h"
#include "gl/texturespace/QelTangentTurn.h"
#include "math/matrix/QelMatrix.h"
#include "records/QelMesh.h"

namespace {

TEST(UVFaces, ComeIntoTheUnitSquareInOnePiece) {
    const struct {
        const char* place;
        QelTriangleUV triangle;
        QelVector2 shift;
    } cases[] = {
        {"inside", {{{0, 0}, {1, 0}, {0, 1}}}, {0, 0}},
        {"over a border", {{{0.8f, 0}, {1.2f, 0}, {1, 1}}}, {0, 0}},
        {"the next square", {{{1, 0}, {2, 0}, {1, 1}}}, {-1, 0}},
        {"two borders farther", {{{2.9f, -1.5f}, {3.3f, -1.5f}, {3.1f, -1.2f}}}, {-3, 2}},
    };
    for (const auto& [place, triangle, shift] : cases) {
        SCOPED_TRACE(place);
        const QelTriangleUV moved = QelMoveIntoUnitSquare(triangle);
        for (size_t i = 0; i < 3; ++i) {
            EXPECT_FLOAT_EQ(moved[i].x, triangle[i].x + shift.x);
            EXPECT_FLOAT_EQ(moved[i].y, triangle[i].y + shift.y);
        }
    }
}

TEST(UVFaces, TurnTheirNormalsWithTheCoordinates) {
    const std::array<QelVector3, 3> points = {{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}};
    const QelTriangleUV upright = {{{0, 0}, {1, 0}, {0, 1}}}, mirrored = {{{1, 0}, {0, 0}, {1, 1}}};
    const QelTriangleUV turned = {{{0, 0}, {0, 1}, {-1, 0}}}; // a quarter to the left
    const struct {
        QelTriangleUV from, to;
        QelVector3 tangent, binormal;
    } cases[] = {
        {upright, upright, {1, 0, 0}, {0, 1, 0}},
        {mirrored, mirrored, {1, 0, 0}, {0, 1, 0}},
        {upright, mirrored, {-1, 0, 0}, {0, 1, 0}},
        {upright, turned, {0, 1, 0}, {-1, 0, 0}},
    };
    for (const auto& [from, to, tangent, binormal] : cases) {
        const auto turn = QelTurnTangents(points, from, to);
        EXPECT_LT(Length(turn.tangent - tangent), 1e-5f);
        EXPECT_LT(Length(turn.binormal - binormal), 1e-5f);
    }
}

TEST(UVFaces, TakeLessPaintAsTheyTurnAway) {
    const QelFacingFalloff falloff = {0.8f, 0.4f};
    EXPECT_EQ(falloff.ShareAt(0.9f), 1);
    EXPECT_NEAR(falloff.ShareAt(0.6f), 0.25f, 1e-5f);
    EXPECT_EQ(falloff.ShareAt(0.3f), 0);
    EXPECT_EQ(QelFacingFalloff().ShareAt(0), 1) << "without a falloff";
}

// Pixels have room for 24 bits of a face's number.
TEST(UVFaces, TakePaintInScenesOfAnySize) {
    const QelMesh mesh = {};
    for (const uint32_t first : {5u, 0x1000005u}) {
        const QelDrawItem item = {.mesh = &mesh, .transform = kQelIdentity, .firstFaceID = first};
        const QelPaintedMesh painted(item, QelGLCamera(), {});
        EXPECT_TRUE(painted.IsShownBy(2, 0xFF000007)) << first;
        EXPECT_FALSE(painted.IsShownBy(2, 0xFF000008)) << first;
        EXPECT_FALSE(painted.IsShownBy(2, 0)) << first;
    }
}

} // namespace
