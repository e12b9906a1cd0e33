// What becomes of the rendered pixels: formats, passes, progress, failures.
#include <gtest/gtest.h>

#include <sys/mman.h>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "base/QelMemory.h"
#include "tests/raytrace/HostStage.h"

namespace {

class Picture : public testing::Test {
protected:
    Picture() : stage(64, 48) {
        stage.AddMaterial({0.8f, 0.4f, 0.2f});
        stage.AddBall({0, 0, 0}, 1, 0);
        stage.AddLight(kQelLightInfinite, {0, 0, 5}, {0, 0, 0});
        stage.LookFrom({0, 0, 5}, {0, 0, 0}, 40);
    }

    // Renders into 32-bit pixels.
    std::vector<float> RenderFloats() {
        std::vector<float> floats(64 * 48 * 4);
        stage.target.pixels = reinterpret_cast<uint8_t*>(floats.data());
        stage.target.rowBytes = 64 * 16;
        stage.target.bitsPerPixel = 32;
        EXPECT_EQ(stage.Render(&tracer).status, QelRaytraceResult::Done);
        return floats;
    }

    HostStage stage;
    QelRayTracer tracer;
};

} // namespace

TEST_F(Picture, HasRedFirstOnlyInFinalFloats) {
    constexpr size_t kMiddle = 4 * (64 * 24 + 32);
    const std::vector<float> final = RenderFloats();
    EXPECT_EQ(stage.target.channelPositions[0], 0);
    EXPECT_GT(final[kMiddle], final[kMiddle + 2]);

    stage.state->renderQuality = kRenderQualityLow;
    const std::vector<float> draft = RenderFloats();
    EXPECT_EQ(stage.target.channelPositions[0], 2);
    EXPECT_NEAR(draft[kMiddle + 2], final[kMiddle], 0.05f);

    // Rows without room for floats get bytes.
    stage.target.pixels = stage.pixels.data();
    stage.target.rowBytes = 64 * 4;
    EXPECT_EQ(stage.Render(&tracer).status, QelRaytraceResult::Done);
    EXPECT_EQ(stage.target.rowBytes, 64 * 4);
    EXPECT_NEAR(stage.At(32, 24).red, final[kMiddle] * 255, 12);
}

TEST_F(Picture, StandsUprightWithAndWithoutPerspective) {
    stage.LookFrom({-1, -1, 5}, {-1, -1, 0}, 40);
    stage.state->orthographicScale = 4;
    for (const bool orthographic : {false, true}) {
        stage.state->orthographic = orthographic;
        stage.Render(&tracer);
        EXPECT_GT(stage.At(44, 12).alpha, 200) << orthographic;
        EXPECT_EQ(stage.At(44, 36).alpha, 0) << "below";
        EXPECT_EQ(stage.At(20, 12).alpha, 0) << "to the left";
    }
}

TEST_F(Picture, RefusesRowsThatAreTooShort) {
    stage.target.rowBytes = 64;
    EXPECT_EQ(stage.Render(&tracer).status, QelRaytraceResult::Failed);
    stage.target.rowBytes = -64 * 4;
    EXPECT_EQ(stage.Render(&tracer).status, QelRaytraceResult::Failed);
}

TEST_F(Picture, KeepsItsColorWhereItIsHalfClear) {
    stage.displayList.materials.begin()[0]->emissive = {0.6f, 0.6f, 0.6f};
    stage.Render(&tracer);
    const HostStage::Pixel solid = stage.At(32, 24);
    stage.displayList.materials.begin()[0]->transparency = 0.5f;
    for (const QelRenderQuality quality : {kRenderQualityFinal, kRenderQualityLow}) {
        stage.state->renderQuality = quality;
        stage.Render(&tracer);
        const HostStage::Pixel clear = stage.At(32, 24);
        EXPECT_LT(clear.alpha, 200) << quality;
        EXPECT_GT(clear.alpha, 60) << quality;
        EXPECT_NEAR(clear.red, solid.red, 60) << quality;
    }
}

TEST_F(Picture, IsTheSameInTiles) {
    stage.Render(&tracer, 2);
    const std::vector<uint8_t> whole = stage.pixels;

    // Each pass goes over all tiles.
    std::vector<uint8_t> tiled(whole.size());
    for (int pass = 0; pass < 2; ++pass) {
        for (int tile = 0; tile < 2; ++tile) {
            stage.state->progressivePass = pass;
            stage.state->progressiveCounters[0] = tile;
            stage.target.tileRect = {0, 32 * tile, 48, 32 * tile + 32};
            stage.target.pixels = tiled.data() + 32 * 4 * tile;
            EXPECT_EQ(tracer.DoRaytrace(stage.Request()).status, QelRaytraceResult::Done);
        }
    }
    int different = 0;
    for (size_t i = 0; i < whole.size(); ++i)
        different += std::abs(whole[i] - tiled[i]) > 8;
    EXPECT_LT(different, int(whole.size() / 50));
}

TEST_F(Picture, ReportsTilesOfALargerCanvasToo) {
    stage.Render(&tracer);
    const QelTileStats& stats = stage.state->zuzTileStats;
    EXPECT_EQ(stats.tilesX * stats.tilesY, 4 * 3);
    ASSERT_NE(stats.tilesActivePtr, nullptr);

    stage.pixels.assign(256 * 256 * 4, 0);
    stage.target.pixels = stage.pixels.data();
    stage.target.rowBytes = 256 * 4;
    stage.target.sceneSize = {256, 256};
    stage.target.tileRect = stage.target.allTileRect = {0, 0, 256, 256};
    // Another ray tracer can't know whose the bytes are, and leaves them alone.
    const QelMemoryPtr<uint8_t> first(stats.tilesActivePtr);
    QelRayTracer another;
    stage.Render(&another);
    EXPECT_EQ(stats.tilesX * stats.tilesY, 256);
    EXPECT_LE(stats.tilesActivePtr[255], 1);
}

TEST_F(Picture, ReplacesItsTileReportAfterARelease) {
    static const void* report;
    static bool isFreed;
    isFreed = false;
    stage.Render(&tracer);
    report = stage.state->zuzTileStats.tilesActivePtr;
    tracer.Release();
    QelMemorySetHooks([](uint64_t bytes) { return std::malloc(bytes); },
                      [](void* block) {
                          isFreed |= block == report;
                          std::free(block);
                      });
    stage.pixels.assign(256 * 256 * 4, 0);
    stage.target.pixels = stage.pixels.data();
    stage.target.rowBytes = 256 * 4;
    stage.target.sceneSize = {256, 256};
    stage.target.tileRect = stage.target.allTileRect = {0, 0, 256, 256};
    stage.Render(&tracer);
    QelMemorySetHooks(nullptr, nullptr);
    EXPECT_TRUE(isFreed);
}

TEST_F(Picture, CanBeCancelledInFinalQualityOnly) {
    QelRaytraceRequest request = stage.Request();
    request.progress = [](uint32_t, uint32_t) -> uint8_t { return 0; };
    EXPECT_EQ(tracer.DoRaytrace(request).status, QelRaytraceResult::Cancelled);
    stage.state->renderQuality = kRenderQualityHigh;
    EXPECT_EQ(tracer.DoRaytrace(request).status, QelRaytraceResult::Done);
}

TEST_F(Picture, FailsWithTheReason) {
    stage.state->progressivePass = 3; // of a picture whose first pass never was
    QelRaytraceResult result = tracer.DoRaytrace(stage.Request());
    EXPECT_EQ(result.status, QelRaytraceResult::Failed);
    EXPECT_EQ(result.error, QEL_ERROR_RENDER_ABORTED);

    stage.state->progressivePass = 0;
    static int left;
    left = 5;
    QelMemorySetHooks([](uint64_t size) { return left-- > 0 ? malloc(size) : nullptr; }, free);
    result = tracer.DoRaytrace(stage.Request());
    QelMemorySetHooks(nullptr, nullptr);
    EXPECT_EQ(result.status, QelRaytraceResult::Failed);
    EXPECT_EQ(result.error, QEL_ERROR_MEMORY);

    EXPECT_EQ(stage.Render(&tracer).status, QelRaytraceResult::Done);
    EXPECT_GT(stage.At(32, 24).red, 100);

    stage.target.allTileRect.right += 8; // the earlier passes were of a smaller picture
    stage.state->progressivePass = 1;
    result = tracer.DoRaytrace(stage.Request());
    EXPECT_EQ(result.status, QelRaytraceResult::Failed);
    EXPECT_EQ(result.error, QEL_ERROR_RENDER_ABORTED);
}

// The host may have freed the document that the earlier passes were of.
TEST_F(Picture, HasAllItsPassesFromOneDocument) {
    ASSERT_EQ(stage.Render(&tracer).status, QelRaytraceResult::Done);
    HostStage other(64, 48);
    other.AddBall({0, 0, 0}, 1, 0);
    other.state->progressivePass = 1;
    EXPECT_EQ(tracer.DoRaytrace(other.Request()).error, QEL_ERROR_RENDER_ABORTED);
}

// Hosts may make the display list anew for each pass.
TEST_F(Picture, GoesOnWithAnotherDisplayListOfTheSameDocument) {
    ASSERT_EQ(stage.Render(&tracer).status, QelRaytraceResult::Done);
    stage.state->progressivePass = 1;
    const QelRaytraceRequest first = stage.Request();
    const QelDisplayList list = std::exchange(stage.displayList, {});
    EXPECT_EQ(tracer
                  .DoRaytrace({first.scene, list, first.settings, first.target, first.renderState,
                               first.cameraToWorld})
                  .status,
              QelRaytraceResult::Done);
}

TEST_F(Picture, SaysSoWhereverMemoryEnds) {
    static int left;
    QelErrorCode error = QEL_ERROR_MEMORY;
    int room = 0;
    for (; error == QEL_ERROR_MEMORY && room < 500; ++room) {
        left = room;
        QelMemorySetHooks([](uint64_t size) { return left-- > 0 ? malloc(size) : nullptr; }, free);
        try {
            error = QelRayTracer().DoRaytrace(stage.Request()).error;
        } catch (const qel_exception& exception) {
            error = exception.code;
        }
        QelMemorySetHooks(nullptr, nullptr);
    }
    EXPECT_EQ(error, QEL_ERROR_NONE) << "with " << room << " blocks";
    EXPECT_GT(stage.At(32, 24).red, 100);
}
