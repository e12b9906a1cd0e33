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
    float4 hit;
    ASSERT_TRUE(QelMeshIntersectRayNearest(*fCube, moved, float4(20, 0.3f, 0.4f, 1),
                                           float4(-1, 0, 0, 0), &hit));
    EXPECT_NEAR(hit.x, 11, 1e-5f);
    EXPECT_NEAR(hit.y, 0.3f, 1e-5f);
    EXPECT_FALSE(QelMeshIntersectRayNearest(*fCube, kQelIdentity, float4(20, 3, 0.4f, 1),
                                            float4(-1, 0, 0, 0), &hit));
}

TEST_F(MeshQueries, MeasuresTheScaledCube) {
    fCube->hasObjectMatrix = true;
    fCube->objectMatrix = {{2, 0, 0, 0, 0, 3, 0, 0, 0, 0, 1, 0, 50, 60, 70, 1}};
    EXPECT_NEAR(QelMeshComputeSurfaceArea(*fCube), 2 * (2 * 3 + 2 + 3), 1e-4f);
    EXPECT_NEAR(QelMeshComputeSignedVolume(*fCube), 6, 1e-3f);
}

TEST_F(MeshQueries, KnowsInsideFromOutside) {
    const struct {
        float4 point;
        bool isInside;
    } cases[] = {
        {{0.5f, 0.5f, 0.5f, 1}, true},   {{0.01f, 0.99f, 0.5f, 1}, true},
        {{0.7f, 0.2f, 1.01f, 1}, false}, {{0.7f, 0.2f, 0.99f, 1}, true},
        {{-3, 0.5f, 0.5f, 1}, false},    {{0.5f, 0.5f, -1e-3f, 1}, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(QelMeshIsPointInside(*fCube, c.point), c.isInside) << c.point.x << c.point.z;

    // Wide and flat: most of what one sees from inside is two sides.
    fCube->hasObjectMatrix = true;
    fCube->objectMatrix = {{100, 0, 0, 0, 0, 100, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}};
    EXPECT_TRUE(QelMeshIsPointInside(*fCube, {30, 10, 0.5f, 1}));
    EXPECT_FALSE(QelMeshIsPointInside(*fCube, {30, 10, 1.5f, 1}));
}

TEST(Barycentric, WeightsRebuildThePoint) {
    const float4 triangle[] = {{0, 0, 1, 1}, {4, 0, 1, 1}, {0, 2, 3, 1}};
    const float4 point = triangle[0] * 0.2f + triangle[1] * 0.5f + triangle[2] * 0.3f;
    float weights[3], flat[3];
    ASSERT_TRUE(QelComputeBarycentric(triangle, point, weights));
    QelComputeBarycentric2D(flat, triangle, point);
    constexpr float kExpected[] = {0.2f, 0.5f, 0.3f};
    for (int i = 0; i < 3; ++i) {
        EXPECT_NEAR(weights[i], kExpected[i], 1e-5f);
        EXPECT_NEAR(flat[i], kExpected[i], 1e-5f);
    }
    const float4 line[] = {{0, 0, 0, 1}, {1, 1, 1, 1}, {2, 2, 2, 1}};
    EXPECT_FALSE(QelComputeBarycentric(line, point, weights));
}

TEST(Barycentric, TextureLeadsBackToTheSurface) {
    PolygonMesh mesh({{0, 0, 5}, {10, 0, 5}, {0, 20, 5}}, {{0, 1, 2}});
    mesh.SetTexture({{0, 0}, {1, 0}, {0, 1}}, {{0, 1, 2}});
    ASSERT_EQ(mesh.Prepare(), QEL_ERROR_NONE);
    QelSSEMatrix identity;
    QelSSEMatrixAssign(&identity, kQelIdentity);
    float4 xyz;
    ASSERT_TRUE(QelMeshUVToXYZ(&xyz, *mesh, 0, {0.25f, 0.5f, 0, 1}, identity));
    EXPECT_NEAR(xyz.x, 2.5f, 1e-4f);
    EXPECT_NEAR(xyz.y, 10, 1e-4f);
    EXPECT_NEAR(xyz.z, 5, 1e-4f);
    EXPECT_FALSE(QelMeshUVToXYZ(&xyz, *mesh, 1, {0.25f, 0.5f, 0, 1}, identity));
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
        float4 xyz;
        ASSERT_TRUE(QelMeshDrevaneUVToXYZ(*mesh, {0.25f, 0.5f, 0, 1}, &xyz, materials, 1));
        EXPECT_NEAR(xyz.x, 0.5f, 1e-5f);
        EXPECT_NEAR(xyz.y, 1, 1e-5f);
        EXPECT_EQ(xyz.z, materials ? 1 : 0);
    }
    mesh->face[2].materialID = mesh->face[3].materialID = 1;
    float4 xyz;
    EXPECT_FALSE(QelMeshDrevaneUVToXYZ(*mesh, {0.25f, 0.5f, 0, 1}, &xyz, nullptr, 0));
}

} // namespace
