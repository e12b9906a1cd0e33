// Several views of the scene in one picture.
#include <gtest/gtest.h>

#include "math/matrix/QelMatrix.h"
#include "tests/raytrace/HostStage.h"

namespace {

class Views : public testing::Test {
protected:
    Views() : stage(240, 80) {
        stage.AddMaterial({0.8f, 0.8f, 0.8f}).emissive = {0.5f, 0.5f, 0.5f};
        // Left of the middle.
        stage.AddBall({-1, 0, 0}, 0.4f, 0);
        stage.AddLight(kQelLightInfinite, {0, 0, 5}, {0, 0, 0});
        stage.LookFrom({0, 0, 6}, {0, 0, 0}, 30);
    }

    // The middle column of what lies between the two, in pixels; -1 when there is nothing.
    float Centre(int from, int to) const {
        int sum = 0, count = 0;
        for (int x = from; x < to; ++x) {
            if (stage.At(x, 40).alpha < 128) continue;
            sum += x;
            ++count;
        }
        return count ? float(sum) / count : -1;
    }

    QelRaytraceStrip StripFrom(float x, float position, bool mirrored) {
        return {CameraToWorld({x, 0, 6}, {x, 0, 0}, {0, 1, 0}), position, mirrored};
    }

    // An image with a red and a green half, or one image of each colour from left to right.
    void PutBehind(int images) {
        QelMaterial& plane = stage.AddMaterial({0, 0, 0});
        plane.isGroundPlaneMaterial = 1;
        stage.AddMap(&plane, QelSphereEnvironmentMap, 160, 80, [](float u, float) {
            return u < 0.5f ? QelVector4{1, 0, 0, 1} : QelVector4{0, 1, 0, 1};
        });
        stage.state->backgroundImageCount = images;
    }

    HostStage stage;
    QelRayTracer tracer;
};

} // namespace

TEST_F(Views, StandSideBySide) {
    stage.state->renderQuality = kRenderQualityLow;
    const float whole = 120 - 1 / (6 * 0.268f) * 40; // the plate's column in a picture of its own
    for (const bool mirrored : {false, true}) {
        const QelRaytraceStrip strips[] = {StripFrom(-0.1f, -1, mirrored),
                                           StripFrom(0.1f, 1, mirrored)};
        QelRaytraceRequest request = stage.Request();
        request.views.eyeOffset = 0.1f;
        request.views.convergence = 6;
        request.views.sideBySide = strips;
        ASSERT_EQ(tracer.DoRaytrace(request).status, QelRaytraceResult::Done);
        stage.Save(mirrored ? "raytrace-mirrored.png" : "raytrace-pair.png");
        const float left = Centre(0, 120), right = Centre(120, 240) - 120;
        const float expected = mirrored ? 180 - whole : whole - 60;
        EXPECT_NEAR(left, expected, 2);
        EXPECT_NEAR(right, expected, 2);
    }
}

TEST_F(Views, MixInAnAnaglyph) {
    stage.LookFrom({0, 0, 6}, {0, 0, 0}, 30);
    QelRaytraceRequest request = stage.Request();
    request.views = {.allAtOnce = true,
                     .anaglyph = true,
                     .count = 2,
                     .eyeOffset = 0.2f,
                     .convergence = 12,
                     .sideBySide = {}};
    ASSERT_EQ(tracer.DoRaytrace(request).status, QelRaytraceResult::Done);
    stage.Save("raytrace-anaglyph.png");
    int redOnly = 0, cyanOnly = 0;
    for (int x = 0; x < 240; ++x) {
        const HostStage::Pixel pixel = stage.At(x, 40);
        redOnly += pixel.red > 100 && pixel.blue < 50;
        cyanOnly += pixel.blue > 100 && pixel.red < 50;
    }
    EXPECT_GT(redOnly, 1);
    EXPECT_GT(cyanOnly, 1);
}

TEST_F(Views, HaveTheImageBehindThemEach) {
    PutBehind(1);
    stage.Render(&tracer);
    EXPECT_EQ(stage.At(120, 5).alpha, 255);

    const QelRaytraceStrip strips[] = {StripFrom(-0.1f, -1, true), StripFrom(0.1f, 1, false)};
    stage.state->currentRenderSettings.sideBySideGap = 10;
    QelRaytraceRequest request = stage.Request();
    request.views.eyeOffset = 0.1f;
    request.views.convergence = 6;
    request.views.sideBySide = strips;
    ASSERT_EQ(tracer.DoRaytrace(request).status, QelRaytraceResult::Done);
    EXPECT_GT(stage.At(10, 5).green, 200);
    EXPECT_GT(stage.At(110, 5).red, 200);
    EXPECT_GT(stage.At(130, 5).red, 200);
    EXPECT_EQ(stage.At(120, 5).alpha, 0); // of the former picture nothing is left between them
}

TEST_F(Views, HaveTheirOwnImageSideBySide) {
    PutBehind(2);
    stage.state->currentRenderSettings.viewSpreadPercent = 100;
    stage.state->orthographicScale = 4;
    const QelRaytraceStrip strips[] = {StripFrom(-0.1f, -1, false), StripFrom(0.1f, 1, false)};
    QelRaytraceRequest request = stage.Request();
    request.views.sideBySide = strips;
    for (const bool orthographic : {false, true}) {
        stage.state->orthographic = orthographic;
        ASSERT_EQ(tracer.DoRaytrace(request).status, QelRaytraceResult::Done);
        EXPECT_GT(stage.At(10, 5).red, 200) << orthographic;
        EXPECT_GT(stage.At(230, 5).green, 200) << orthographic;
    }
}

// The caller renders each view by itself, and mixes them. Only the first pass prepares the scene.
TEST_F(Views, HaveTheirOwnImageWhenTheyComeOneByOne) {
    PutBehind(2);
    stage.state->currentRenderSettings.viewSpreadPercent = 100;
    for (const int i : {0, 1, 2, 3}) {
        const int fromLeft = i % 2;
        stage.state->progressivePass = i / 2;
        QelRaytraceRequest request = stage.Request();
        request.views.number = QelViewNumber::FromLeft(fromLeft, 2);
        request.views.share = {fromLeft, 2};
        ASSERT_EQ(tracer.DoRaytrace(request).status, QelRaytraceResult::Done);
        EXPECT_EQ(stage.At(120, 5).red > 200, fromLeft == 0) << i;
        EXPECT_EQ(stage.At(120, 5).green > 200, fromLeft == 1) << i;
    }
}

TEST_F(Views, HaveTheirOwnImageWhereRowsTakeTurns) {
    PutBehind(2);
    stage.state->currentRenderSettings.viewSpreadPercent = 100;
    const QelRaytraceEye eyes[] = {{CameraToWorld({0.1f, 0, 6}, {0.1f, 0, 0}, {0, 1, 0}), 0},
                                   {CameraToWorld({-0.1f, 0, 6}, {-0.1f, 0, 0}, {0, 1, 0}), 0}};
    QelRaytraceRequest request = stage.Request();
    request.views.allAtOnce = true;
    request.views.eyes = eyes;
    for (const int pass : {0, 1}) {
        stage.state->progressivePass = pass;
        ASSERT_EQ(tracer.DoRaytrace(request).status, QelRaytraceResult::Done);
        for (const int y : {4, 5}) {
            EXPECT_EQ(stage.At(120, y).red > 200, y == 4) << "the left eye's";
            EXPECT_EQ(stage.At(120, y).green > 200, y == 5);
        }
    }
}
