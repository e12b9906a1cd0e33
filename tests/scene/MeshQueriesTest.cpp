#include "scene/mesh/QelMeshQueries.h"

#include "PolygonMesh.h"
#include "math/matrix/QelMatrix.h"
#include "scene/mesh/QelMeshBarycentric.h"

namespace {

class MeshQueries : public testing::Test {
protected:
    MeshQueries() { EXPECT_EQ(fCube.Prepare(), QEL_ERROR_NONE); }

    PolygonMesh fCube{CubePositions(), CubeSides()};
};

TEST_F(MeshQueries, NearestHitIsTheFrontSide) {
    QelMatrix moved = kQelIdentity;
    moved[12] = 10;
    const float4 direction(-1, 0, 0, 0);
    const auto hit =
        QelMeshIntersectRayNearest(*fCube, moved, float4(20, 0.3f, 0.4f, 1), direction);
    ASSERT_TRUE(hit);
    EXPECT_NEAR(hit->x, 11, 1e-5f);
    EXPECT_NEAR(hit->y, 0.3f, 1e-5f);
    EXPECT_FALSE(
        QelMeshIntersectRayNearest(*fCube, kQelIdentity, float4(20, 3, 0.4f, 1), direction));
}

TEST_F(MeshQueries, MeasuresTheScaledCube) {
    fCube->hasObjectMatrix = true;
    fCube->objectMatrix = {{2, 0, 0, 0, 0, 3, 0, 0, 0, 0, 1, 0, 50, 60, 70, 1}};
    EXPECT_NEAR(QelMeshComputeSurfaceArea(*fCube), 2 * (2 * 3 + 2 + 3), 1e-4f);
    EXPECT_NEAR(QelMeshComputeSignedVolume(*fCube), 6, 1e-3f);
}

TEST_F(MeshQueries, KnowsInsideFromOutside) {
    const struct {
        QelVector3 point;
        bool isInside;
    } cases[] = {
        {{0.5f, 0.5f, 0.5f}, true},  {{0.01f, 0.99f, 0.5f}, true}, {{0.7f, 0.2f, 1.01f}, false},
        {{0.7f, 0.2f, 0.99f}, true}, {{-3, 0.5f, 0.5f}, false},    {{0.5f, 0.5f, -1e-3f}, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(QelMeshIsPointInside(*fCube, c.point), c.isInside) << c.point.x << c.point.z;

    // Wide and flat: most of what one sees from inside is two sides.
    fCube->hasObjectMatrix = true;
    fCube->objectMatrix = {{100, 0, 0, 0, 0, 100, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}};
    EXPECT_TRUE(QelMeshIsPointInside(*fCube, {30, 10, 0.5f}));
    EXPECT_FALSE(QelMeshIsPointInside(*fCube, {30, 10, 1.5f}));
}

TEST(Barycentric, WeightsRebuildThePoint) {
    const QelTriangle4 triangle = {{{0, 0, 1, 1}, {4, 0, 1, 1}, {0, 2, 3, 1}}};
    const float4 point = triangle[0] * 0.2f + triangle[1] * 0.5f + triangle[2] * 0.3f;
    const auto weights = QelComputeBarycentric(triangle, point);
    ASSERT_TRUE(weights);
    for (const QelVector3& answer : {*weights, QelComputeBarycentric2D(triangle, point)}) {
        EXPECT_NEAR(answer.x, 0.2f, 1e-5f);
        EXPECT_NEAR(answer.y, 0.5f, 1e-5f);
        EXPECT_NEAR(answer.z, 0.3f, 1e-5f);
    }
    EXPECT_FALSE(QelComputeBarycentric({{{0, 0, 0, 1}, {1, 1, 1, 1}, {2, 2, 2, 1}}}, point));
}

TEST(Barycentric, TextureLeadsBackToTheSurface) {
    PolygonMesh mesh({{0, 0, 5}, {10, 0, 5}, {0, 20, 5}}, {{0, 1, 2}});
    mesh.SetTexture({{0, 0}, {1, 0}, {0, 1}}, {{0, 1, 2}});
    ASSERT_EQ(mesh.Prepare(), QEL_ERROR_NONE);
    const auto xyz = QelMeshUVToXYZ(*mesh, 0, {0.25f, 0.5f, 0, 1});
    ASSERT_TRUE(xyz);
    EXPECT_NEAR(xyz->x, 2.5f, 1e-4f);
    EXPECT_NEAR(xyz->y, 10, 1e-4f);
    EXPECT_NEAR(xyz->z, 5, 1e-4f);
    EXPECT_FALSE(QelMeshUVToXYZ(*mesh, 1, {0.25f, 0.5f, 0, 1}));
}

// Two squares, the front with material 4 and the back with material 0, share one texture.
TEST(Barycentric, ExtrusionsAnswerWithTheirFront) {
    PolygonMesh mesh(
        {{0, 0, 1}, {2, 0, 1}, {2, 2, 1}, {0, 2, 1}, {0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}},
        {{0, 1, 2}, {0, 2, 3}, {4, 5, 6}, {4, 6, 7}});
    mesh.SetTexture({{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}, {1, 0}, {1, 1}, {0, 1}},
                    {{0, 1, 2}, {0, 2, 3}, {4, 5, 6}, {4, 6, 7}});
    mesh->face[0].materialID = mesh->face[1].materialID = 4;
    ASSERT_EQ(mesh.Prepare(5), QEL_ERROR_NONE);
    constexpr int32_t kFront[] = {4, 3};
    for (const int32_t* materials : {kFront, static_cast<const int32_t*>(nullptr)}) {
        const auto xyz = QelMeshDrevaneUVToXYZ(*mesh, {0.25f, 0.5f, 0, 1}, materials, 1);
        ASSERT_TRUE(xyz);
        EXPECT_NEAR(xyz->x, 0.5f, 1e-5f);
        EXPECT_NEAR(xyz->y, 1, 1e-5f);
        EXPECT_EQ(xyz->z, materials ? 1 : 0);
    }
    mesh->face[2].materialID = mesh->face[3].materialID = 1;
    EXPECT_FALSE(QelMeshDrevaneUVToXYZ(*mesh, {0.25f, 0.5f, 0, 1}, nullptr, 0));
}

} // namespace
