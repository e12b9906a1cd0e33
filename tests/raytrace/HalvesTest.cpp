// The halves of a cut scene that look different: pictures of their own, of one loaded scene.
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <functional>
#include <utility>
#include <vector>

#include "raytrace/picture/QelTileReport.h"
#include "tests/base/LogCapture.h"
#include "tests/raytrace/HostStage.h"
#include "zyn/framebuffer/Framebuffer.h"

namespace {

constexpr int kWidth = 96, kHeight = 64, kPasses = 6;
constexpr float kPi = 3.14159265f;

// A red ball on a floor above the ground plane. Its upper half is shaded; the lower one shows what
// a test wants.
class HalvesStage : public HostStage {
public:
    HalvesStage() : HostStage(kWidth, kHeight) {
        AddMaterial({0.8f, 0.2f, 0.15f});
        AddMaterial({0.7f, 0.7f, 0.7f}).isGroundPlaneMaterial = 1;
        ball = &AddSurface(
            [](float u, float v) {
                const float around = 2 * kPi * u, up = kPi * (v - 0.5f);
                return QelVector3{std::sin(around) * std::cos(up), std::sin(up),
                                  std::cos(around) * std::cos(up)};
            },
            12, 8, 0);
        ground = &AddFloor(30, 1);
        ground->mesh->meshKind = kQelMeshGroundPlane;
        ground->mesh->shadowCatcher = 1;
        for (int i = 0; i < ground->mesh->vertices; ++i)
            ground->mesh->vertex[i].y = -1.2f;
        AddLight(kQelLightInfinite, {3, 6, 4}, {0, 0, 0});
        LookFrom({0, 1, 6}, {0, 0, 0}, 30);
        state->renderQuality = kRenderQualityFinal;
        lower = state->currentRenderSettings;
        lower.render_faces = 0;
        lower.render_edges = lower.edgeFlag = 1;
        lower.edgeColor = {0, 1, 0};
        lower.lineWidth = 1;
    }

    QelRaytraceResult Trace(QelRayTracer* tracer, int half, int pass, bool isAlone = false) {
        state->progressivePass = pass;
        const QelRaytraceRequest whole = Request();
        QelRaytraceRequest request = {.scene = whole.scene,
                                      .displayList = whole.displayList,
                                      .settings = half ? lower : whole.settings,
                                      .target = whole.target,
                                      .renderState = whole.renderState,
                                      .cameraToWorld = whole.cameraToWorld};
        request.clipPlane = QelVector4{0, half ? -1.0f : 1.0f, 0, 0};
        request.otherSideIsSeen = lower.render_faces;
        if (!isAlone) request.half = {half, 2};
        request.groundPlane = ground->mesh;
        request.showsGround = half == groundHalf;
        request.progress = progress;
        return tracer->DoRaytrace(request);
    }

    QelDLNode* ball;
    QelDLNode* ground;
    int groundHalf = 0;
    QelRenderSettings lower;
    QelProgressFunction progress = nullptr;
};

int DifferenceOf(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b) {
    int64_t sum = 0;
    for (size_t i = 0; i < a.size(); ++i)
        sum += std::abs(a[i] - b[i]);
    return int(1000 * sum / int64_t(a.size())); // thousandths of a level
}

} // namespace

TEST(Halves, AreWhatTwoRayTracersWouldShow) {
    HalvesStage stage;
    QelRenderSettings& upper = stage.state->currentRenderSettings;
    QelRayTracer shared;
    const auto stripes = [](float u, float) {
        return QelVector4{u < 0.5f ? 1.0f : 0.0f, 0, 0.8f, 1};
    };
    QelMaterial& red = *stage.displayList.materials.begin()[0];
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"hidden lines", [] {}},
        {"all lines", [&] { stage.lower.edgeFlag = 0; }},
        {"lines on both", [&] { upper.render_edges = stage.lower.edgeFlag = 1; }},
        {"ground below", [&] { stage.groundHalf = 1, upper.render_edges = 0; }},
        {"camera",
         [&] {
             stage.LookFrom({3, -1, 5}, {0, 0, 0}, 30);
         }},
        {"mesh",
         [&] {
             for (int i = 0; i < stage.ball->mesh->vertices; ++i)
                 stage.ball->mesh->vertex[i].x *= 0.7f;
             ++stage.ball->timestamp;
         }},
        {"texture", [&] { stage.AddMap(&red, QelDiffuseMap, 16, 16, stripes); }},
        {"release of the textures", [&] { shared.ReleaseTextures(); }},
        {"release", [&] { shared.Release(); }},
        {"other faces",
         [&] {
             stage.lower.render_faces = 1;
             stage.lower.render_edges = 0;
             stage.lower.trueReflections = !upper.trueReflections;
         }},
    };
    for (const auto& [name, change] : changes) {
        change();
        QelRayTracer own[2];
        for (int pass = 0; pass < kPasses; ++pass)
            for (const int half : {1, 0}) {
                ASSERT_EQ(stage.Trace(&shared, half, pass).status, QelRaytraceResult::Done);
                const std::vector<uint8_t> pixels = stage.pixels;
                if (pass == kPasses - 1)
                    stage.Save(std::string("half ") + name + std::to_string(half) + ".png");
                ASSERT_EQ(stage.Trace(&own[half], half, pass, true).status,
                          QelRaytraceResult::Done);
                // Noise, which is less with every pass.
                EXPECT_LE(DifferenceOf(pixels, stage.pixels), pass == kPasses - 1 ? 500 : 1500)
                    << name << ", half " << half << ", pass " << pass;
            }
    }
}

TEST(Halves, LoadTheirMeshesOnce) {
    HalvesStage stage;
    QelRayTracer tracer;
    for (int pass = 0; pass < 2; ++pass)
        for (const int half : {0, 1}) {
            const LogCapture log;
            EXPECT_EQ(stage.Trace(&tracer, half, pass).status, QelRaytraceResult::Done);
            EXPECT_EQ(log.Contains("Adding Mesh"), pass == 0 && half == 0) << pass << half;
        }
}

// The host may go on after a cancel that the second half never saw.
TEST(Halves, CatchUpAfterACancel) {
    HalvesStage stage;
    QelRayTracer tracer;
    stage.progress = [](uint32_t, uint32_t) -> uint8_t { return false; };
    EXPECT_EQ(stage.Trace(&tracer, 1, 0).status, QelRaytraceResult::Cancelled);
    stage.progress = nullptr;
    EXPECT_EQ(stage.Trace(&tracer, 0, 1).status, QelRaytraceResult::Done);
    EXPECT_EQ(stage.At(48, 26).alpha, 255);
    const int red = stage.At(48, 26).red;
    EXPECT_EQ(stage.Trace(&tracer, 0, 2).status, QelRaytraceResult::Done);
    EXPECT_NEAR(stage.At(48, 26).red, red, 10);
}

// A tile needs more passes while either half does, whichever was traced last.
TEST(Halves, ReportTheirTilesTogether) {
    HalvesStage stage;
    QelTileReport report;
    const QelTileStats& stats = stage.state->zuzTileStats;
    const auto write = [&](const QelRenderShare& half, bool isActive) {
        const ZYN::Ref<ZYN::Framebuffer> plane(new ZYN::Framebuffer);
        EXPECT_TRUE(plane->setTileGrid(6, 4, 0, 0));
        for (int tile = 0; tile < 6 * 4; ++tile)
            plane->getTileStats(tile)->mbActive = isActive && tile == 7;
        QelRaytraceRequest request = stage.Request();
        request.half = half;
        report.Write(std::array{ZYN::Ref<ZYN::IFramebuffer>(plane)}, request);
        return stats.tilesActivePtr[7] == 1;
    };
    EXPECT_TRUE(write({0, 2}, true));
    EXPECT_TRUE(write({1, 2}, false));
    EXPECT_FALSE(write({0, 2}, false));
    EXPECT_TRUE(write({1, 2}, true));
    EXPECT_TRUE(write({0, 2}, false));
    EXPECT_FALSE(write({0, 1}, false)); // not cut any more
}
