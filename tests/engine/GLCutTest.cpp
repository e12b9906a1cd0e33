// A cut scene and a volume, from the host's record to the pixels in its buffer.
#include "tests/engine/EngineStage.h"
#include "tests/gl/volume/FormulaVolume.h"

namespace {

class CutStage : public EngineStage {
public:
    explicit CutStage(int width = 96, int height = 64) : EngineStage(width, height) {
        DrawWithGL();
        Settings().face_style = k3DStyleConstant;
        Settings().faceColor = {1, 0, 0};
        QelClipPlaneSettings& cut = RenderState().clipPlane;
        cut.enabled = 1;
        cut.drawPlane = cut.drawIntersection = 0;
        cut.alignment = 1; // level
    }
};

} // namespace

TEST(GLCut, LeavesOneHalfWhicheverIsNearer) {
    CutStage stage;
    for (const float tilt : {30.0f, -30.0f}) {
        stage.RenderState().clipPlane.tiltA = tilt;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_EQ(stage.At(48, 46).alpha, 255) << tilt;
        EXPECT_EQ(stage.At(48, 14).alpha, 0) << tilt;
    }
}

TEST(GLCut, StaysWhereItWasWhileItsSettingsAreInvalid) {
    CutStage stage;
    QelClipPlaneSettings& cut = stage.RenderState().clipPlane;
    cut.offsetPercent = 25;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    const std::vector<uint8_t> picture = stage.pixels;
    cut.offsetPercent = NAN;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_EQ(stage.pixels, picture);
    EXPECT_TRUE(std::isnan(cut.offsetPercent)); // the host's record is the host's
}

TEST(GLCut, ClosesABoxOfLines) {
    CutStage stage;
    stage.Settings().render_faces = 0;
    stage.Settings().render_edges = 1;
    stage.Settings().edge_style = k3DStyleBoundingBox;
    stage.Settings().edgeColor = {0, 1, 0};
    stage.Settings().lineWidth = 2;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    stage.Save("cut box.png");
    int lit = 0;
    for (int row = 29; row < 36; ++row)
        lit += stage.At(40, row).green > 200;
    EXPECT_GE(lit, 1);
}

TEST(GLCut, ShowsItsPlaneBetweenTwoHalvesThatLookAlike) {
    CutStage stage;
    stage.RenderState().contextRenderSettings = stage.Settings();
    QelClipPlaneSettings& cut = stage.RenderState().clipPlane;
    cut.alignment = 2; // upright, across the view
    cut.drawPlane = 1;
    cut.planeColor = {0, 0, 1};
    cut.planeOpacity = 0.5f;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_NEAR(stage.At(16, 32).alpha, 128, 2);
    EXPECT_EQ(stage.At(48, 32).blue, 0); // the near half covers it
}

// Seen from above, the upper half of the ball hides the back of the outline.
TEST(GLCut, HidesItsOutlineBehindTheNearHalf) {
    CutStage stage(480, 320);
    stage.LookFrom({0, 2, 6}, {0, 0, 0});
    stage.RenderState().contextRenderSettings = stage.Settings();
    stage.Settings().lineWidth = 3;
    stage.RenderState().clipPlane.drawIntersection = 1;
    stage.RenderState().clipPlane.intersectionColor = {0, 1, 0};
    for (const bool orthographic : {false, true}) {
        stage.RenderState().orthographic = orthographic;
        stage.RenderState().orthographicScale = 3.4f;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        stage.Save(orthographic ? "outline orthographic.png" : "outline.png");
        for (int x = 160; x < 320; x += 20) {
            int green = 0, back = 0;
            for (int y = 0; y < 320; ++y) {
                green += stage.At(x, y).green > 200;
                back += y < 160 && stage.At(x, y).green > 0;
            }
            EXPECT_GE(green, 3) << x;
            EXPECT_LE(green, 4) << x;
            EXPECT_EQ(back, 0) << x;
        }
    }
}

// The host says so when it changes a mesh without a new timestamp.
TEST(GLCut, IsOutlinedAnewWhenTheSceneIsPrepared) {
    CutStage stage;
    QelClipPlaneSettings& cut = stage.RenderState().clipPlane;
    cut.drawIntersection = 1;
    cut.intersectionColor = {0, 1, 0};
    cut.tiltA = 30;
    stage.Settings().lineWidth = 2;
    const auto countGreen = [&stage] {
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        int count = 0;
        for (int i = 0; i < 96 * 64; ++i) {
            const HostStage::Pixel pixel = stage.At(i % 96, i / 96);
            count += pixel.green > 150 && pixel.red < 100;
        }
        return count;
    };
    EXPECT_GT(countGreen(), 20);

    QelMesh& mesh = *stage.scene->meshList;
    for (int i = 0; i < mesh.vertices; ++i)
        mesh.vertex[i].y += 100;
    QelErrorCode error;
    stage.engine->PrepareRenderer(&error);
    EXPECT_EQ(error, QEL_ERROR_NONE);
    EXPECT_EQ(countGreen(), 0);
}

TEST(GLVolume, ComesThroughTheEngine) {
    CutStage stage;
    stage.RenderState().clipPlane.enabled = 0;
    FormulaVolume volume(32, 32, 8, 4, [](const float4& p) {
        return float4(1, p.x > 0, p.y > 0, std::hypot(p.x, p.y) < 0.6f);
    });
    HostDisplayList slices;
    volume.AddTo(&slices, &stage.RenderState());
    stage.record->displayList = slices.Get();
    stage.scene->meshList->isVolume = 1;
    stage.Settings().renderVolume = 1;
    stage.Settings().render_faces = 0;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    const auto isSeen = [&](int x, int y, bool green, bool blue) {
        const HostStage::Pixel pixel = stage.At(x, y);
        return pixel.red > 100 && (pixel.green > 100) == green && (pixel.blue > 100) == blue;
    };
    EXPECT_TRUE(isSeen(54, 26, true, true));
    EXPECT_TRUE(isSeen(42, 26, false, true));
    EXPECT_TRUE(isSeen(54, 38, true, false));
    EXPECT_TRUE(isSeen(42, 38, false, false));
    EXPECT_EQ(stage.At(1, 1).alpha, 0);

    // The sheet of the plane has its colour, however thin it is.
    QelClipPlaneSettings& cut = stage.RenderState().clipPlane;
    cut.enabled = cut.drawPlane = 1;
    cut.alignment = 2;
    cut.planeColor = {0.2f, 0.4f, 0.6f};
    cut.planeOpacity = 0.25f;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    const HostStage::Pixel sheet = stage.At(30, 18);
    EXPECT_NEAR(sheet.red, 51, 4);
    EXPECT_NEAR(sheet.blue, 153, 4);
    EXPECT_NEAR(sheet.alpha, 64, 2);
    stage.engine.reset(); // it looks at the slices
}
