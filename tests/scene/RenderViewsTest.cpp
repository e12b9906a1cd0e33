#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <memory>

#include "base/QelMemory.h"
#include "math/QelUnits.h"
#include "math/matrix/QelMatrix.h"
#include "scene/settings/QelDocumentScale.h"
#include "scene/settings/QelObjectPlacements.h"
#include "scene/settings/QelRenderStateCamera.h"
#include "scene/settings/QelRenderStates.h"
#include "scene/settings/QelRenderTiles.h"

namespace {

std::unique_ptr<QelRenderState> Fresh() {
    auto state = std::make_unique<QelRenderState>();
    QelInitRenderState(state.get());
    return state;
}

constexpr QelBoundingBox9 kBox = {0, 2, 1, 0, 2, 1, 0, 2, 1};
const float kDiagonal = std::sqrt(12.0f);

void ExpectNear(const QelVector3& value, const QelVector3& expected) {
    for (int axis = 0; axis < 3; ++axis)
        EXPECT_NEAR(value[axis], expected[axis], 1e-4) << "axis " << axis;
}

TEST(RenderStateCamera, FramedBoxIsInView) {
    const auto state = Fresh();
    const QelPositionRecord& camera = state->currentCameraPosition.position;
    const float height = 2 * std::tan(15 * M_PI / 180) * 1.9f * kDiagonal;

    QelRenderStateFrameBoundingBox(kBox, state.get(), false);
    ExpectNear({camera.x, camera.y, camera.z}, {1, 1, 1 + 1.9f * kDiagonal});
    EXPECT_NEAR(state->orthographicScale, height, 1e-4);

    QelRenderStateFrameBoundingBox(kBox, state.get(), true);
    ExpectNear({camera.x, camera.y, camera.z}, {1, 1 - 1.9f * kDiagonal, 1});
    EXPECT_NEAR(state->orthographicScale, height, 1e-4);

    QelRenderStateFrameBoundingBox(kBox, state.get(), false, 3, 60);
    ExpectNear({camera.x, camera.y, camera.z}, {1, 1, 1 + 3 * kDiagonal});
    EXPECT_EQ(state->fieldOfView, 60);
    EXPECT_NEAR(state->orthographicScale, 2 * std::tan(M_PI / 6) * 3 * kDiagonal, 1e-4);
}

TEST(RenderStateCamera, ViewHeightOfABoxBehindTheCamera) {
    const auto state = Fresh();
    state->currentCameraPosition.position.z = -5;
    EXPECT_NEAR(QelRenderStateComputeViewHeight(kBox, *state), kDiagonal, 1e-5);
    EXPECT_EQ(QelRenderStateComputeViewHeight({}, *state), 1);
}

TEST(RenderStateCamera, SceneCameraShowsTheSameView) {
    const auto state = Fresh(), back = Fresh();
    const QelPositionRecord position = {3, 4, 5, 20, -70, 0};
    state->currentCameraPosition.position = position;
    QelCamera* camera = QelRenderStateCreateSceneCamera(*state, 2, "Front", nullptr);
    ASSERT_TRUE(camera);
    EXPECT_STREQ(camera->name, "Front");
    EXPECT_EQ(camera->fieldOfView, 84);

    const QelSSEMatrix frame = ToMatrix(position);
    ExpectNear(camera->target, TransformPoint(frame, {0, 0, -1}));

    camera->roll = 0;
    QelRenderStateSetCameraFromSceneCamera(back.get(), *camera, 2,
                                           TransformDirection(frame, {0, 1, 0}));
    const QelSSEMatrix result = ToMatrix(back->currentCameraPosition.position);
    for (const QelVector3& point : {QelVector3{0, 0, 0}, {0, 1, 0}, {0, 0, -1}})
        ExpectNear(TransformPoint(result, point), TransformPoint(frame, point));
    EXPECT_EQ(back->fieldOfView, 42);
    QelMemoryFree(camera);
}

TEST(RenderStateCamera, ValidationRefusesEveryBadValue) {
    const auto state = Fresh();
    QelPositionRecord& position = state->currentCameraPosition.position;
    for (float* value : {&position.x, &position.y, &position.z, &position.xAngle, &position.yAngle,
                         &position.zAngle}) {
        EXPECT_TRUE(QelValidateCameraPosition(*state));
        for (const float bad : {2e12f, -2e12f, std::numeric_limits<float>::quiet_NaN(),
                                std::numeric_limits<float>::infinity()}) {
            *value = bad;
            EXPECT_FALSE(QelValidateCameraPosition(*state));
        }
        *value = 1e11f;
    }
}

TEST(RenderTiles, StereoViewPositions) {
    const auto state = Fresh();
    float& spread = state->currentRenderSettings.viewSpreadPercent;
    struct Case {
        int view, views;
        float spread, position;
    };
    for (const Case& c : {Case{0, 1, 100, 0},
                          {0, 5, 100, 0},
                          {1, 5, 100, 0.25f},
                          {4, 5, 100, 1},
                          {0, 2, 50, 0.25f},
                          {3, 5, 0, 0.5f},
                          {5, 5, 100, 0},
                          {0, 0, 100, 0}}) {
        spread = c.spread;
        EXPECT_EQ(QelRenderStateGetStereoViewPosition(*state, c.view, c.views), c.position)
            << c.view << " of " << c.views;
    }
}

TEST(RenderTiles, SideBySideBands) {
    const auto state = Fresh();
    QelDrawBuffer buffer = {};
    buffer.allTileRect = {0, 0, 600, 1000};
    struct Case {
        float gap;
        int view, start, end;
    };
    for (const Case& c :
         {Case{0, 0, 0, 500}, {0, 1, 500, 1000}, {20, 0, 0, 490}, {20, 1, 510, 1000}}) {
        state->currentRenderSettings.sideBySideGap = c.gap;
        const QelTileBand band = QelRenderStateGetTileBand(c.view, 2, *state, buffer);
        EXPECT_EQ(band.start, c.start);
        EXPECT_EQ(band.end, c.end);
    }
}

TEST(RenderTiles, CountsActiveTilesWhollyInside) {
    uint8_t tiles[] = {1, 1, 1, //
                       1, 0, 1};
    QelTileStats stats = {};
    stats.tileSize = 10;
    stats.tilesX = 3;
    stats.tilesY = 2;
    stats.tilesActivePtr = tiles;
    const QelRect origin = {100, 200, 120, 230};
    EXPECT_EQ(QelCountActiveTilesInRect(origin, origin, stats), 5);
    EXPECT_EQ(QelCountActiveTilesInRect({100, 201, 120, 230}, origin, stats), 3);
    EXPECT_EQ(QelCountActiveTilesInRect(origin, origin, {}), -1);
}

TEST(RenderTiles, TileInItsOwnBuffer) {
    const QelRect tile = {10, 20, 110, 220}, place = {0, 0, 50, 100};
    const auto part = QelMapTileToTemporaryBuffer(tile, place, {60, 0, 500, 120});
    ASSERT_TRUE(part);
    const auto& [buffer, target] = *part;
    EXPECT_TRUE(buffer.top == 50 && buffer.left == 0 && buffer.bottom == 100 &&
                buffer.right == 100);
    EXPECT_TRUE(target.top == 25 && target.left == 0 && target.bottom == 50 && target.right == 50);
    EXPECT_FALSE(QelMapTileToTemporaryBuffer(tile, place, {110, 0, 500, 120}));
}

TEST(ObjectPlacement, MatricesScaleTurnAndMoveAboutTheirPivot) {
    QelObjectPlacement placement = {};
    QelSetObjectPlacement(&placement, {10, 0, 0}, {0, 90, 0}, {2, 1, 1});
    // The angle of 90 degrees about y takes x to -z.
    const QelSSEMatrix object = QelComputeObjectTransform(placement, kBox);
    ExpectNear(TransformPoint(object, {1, 1, 1}), {10, 0, 0});
    ExpectNear(TransformPoint(object, {2, 1, 1}), {10, 0, -2});

    const QelSSEMatrix matrix = QelComputePlacementMatrix({1, 1, 1}, placement);
    ExpectNear(TransformPoint(matrix, {1, 1, 1}), {11, 1, 1});
    ExpectNear(TransformPoint(matrix, {2, 1, 1}), {11, 1, -1});

    const QelObjectPlacement back = QelDecomposeObjectTransform({1, 1, 1}, matrix);
    const QelSSEMatrix again = QelComputePlacementMatrix({1, 1, 1}, back);
    for (int i = 0; i < 16; ++i)
        EXPECT_NEAR(again[i], matrix[i], 1e-4) << "element " << i;
}

TEST(ObjectPlacement, ABoxGrowsFromWhatItStandsOn) {
    const QelBoundingBox9 box = {0, 2, 1, 0, 4, 2, 0, 6, 3};
    ExpectNear(TransformPoint(QelScaleAboutBoxBase(2, box, false), {2, 4, 6}), {3, 8, 9});
    ExpectNear(TransformPoint(QelScaleAboutBoxBase(2, box, true), {2, 4, 6}), {3, 6, 12});
}

TEST(ObjectPlacement, ValuesAreComparedCheckedAndBlended) {
    QelObjectPlacement a = {}, b = {};
    QelInitUnitScales(&a);
    QelSetObjectPlacement(&b, {2, 4, 6}, {0, 0, 90}, {3, 3, 3});
    a.placementStamp = 7;
    EXPECT_FALSE(QelPlacementEqual(a, b));
    QelObjectPlacement out = QelInterpolatePlacement(a, b, 0.5);
    EXPECT_EQ(out.scales.x, 2);
    EXPECT_EQ(out.currentObjectPosition.position.zAngle, 45);
    EXPECT_EQ(out.placementStamp, 0u);

    QelResetObjectPosition(&out);
    EXPECT_EQ(out.currentObjectPosition.position.y, 0);
    EXPECT_EQ(out.currentObjectPosition.position.zAngle, 45);
    EXPECT_FALSE(QelPlacementHasBadFloat(out));
    out.scales.z = std::numeric_limits<float>::quiet_NaN();
    EXPECT_TRUE(QelPlacementHasBadFloat(out));
}

TEST(DocumentScale, FollowsTheDocumentsUnit) {
    QelDocumentScaleRecord record = {};
    record.scale = 50;
    record.unit = kQelUnitCentimetres;
    QelDocumentScale scale;
    scale.Set(record, nullptr);
    EXPECT_FLOAT_EQ(scale.ScaleMatrix()[0], 5);
    EXPECT_FLOAT_EQ(scale.InverseScaleMatrix()[10], 0.2f);

    scale.SetAxisScale({2, 0, 1});
    EXPECT_FLOAT_EQ(scale.AxisScaleMatrix()[0], 10);
    EXPECT_FLOAT_EQ(scale.InverseAxisScaleMatrix()[0], 0.1f);
    EXPECT_EQ(scale.InverseAxisScaleMatrix()[5], 0);

    record.scale = 0;
    scale.Set(record, nullptr);
    EXPECT_EQ(scale.InverseScaleMatrix()[0], 1);
}

} // namespace
