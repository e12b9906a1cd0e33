#include "gl/passes/view/QelDrawCut.h"

#include "scene/section/QelSectionOutline.h"
#include "scene/settings/QelCrossSection.h"
#include "tests/gl/ViewStage.h"

namespace {

// A grey ball that is cut open: its far half, the cut, and whatever is left of the near half.
class CutBall : public testing::Test {
protected:
    static constexpr uint32_t kRows = 48, kColumns = 96;

    CutBall() {
        for (uint32_t row = 0; row <= kRows; ++row)
            for (uint32_t column = 0; column < kColumns; ++column) {
                const float down = float(row) / kRows * float(M_PI);
                const float around = float(column) / kColumns * 2 * float(M_PI);
                fPositions.push_back({0.8f * std::sin(down) * std::cos(around),
                                      0.8f * std::cos(down),
                                      0.8f * std::sin(down) * std::sin(around)});
            }
        for (uint32_t row = 0; row < kRows; ++row)
            for (uint32_t column = 0; column < kColumns; ++column) {
                const uint32_t a = row * kColumns + column,
                               b = row * kColumns + (column + 1) % kColumns;
                fCorners.push_back({a, b, b + kColumns, a + kColumns});
            }
        QelMesh& mesh = *fStage.List().AddMesh(fStage.List().Root(), int(fCorners.size()))->mesh;
        mesh.vertex = fPositions.data();
        mesh.vertices = int32_t(fPositions.size());
        for (size_t i = 0; i < fCorners.size(); ++i) {
            mesh.face[i].numPoints = 4;
            mesh.face[i].points = fCorners[i].data();
        }
        QelClipPlaneSettings& cut = fStage.State().clipPlane;
        cut.enabled = cut.drawPlane = cut.drawIntersection = 1;
        cut.planeColor = {0.2f, 0.5f, 1};
        cut.planeOpacity = 0.4f;
        cut.intersectionColor = {1, 0.8f, 0};
        cut.offsetPercent = 10;
        fStage.State().currentRenderSettings.lineWidth = 3;
        fStage.LookFrom({-4, 2, 3.5f});
    }

    void DrawHalf(float side) {
        fStage.View().camera->LoadProjection();
        const float4 plane = side * *QelGetCrossSectionPlane(fStage.State());
        const double equation[] = {plane.x, plane.y, plane.z, plane.w};
        glClipPlane(GL_CLIP_PLANE0, equation);
        glEnable(GL_CLIP_PLANE0);
        glEnable(GL_DEPTH_TEST);
        glBegin(GL_QUADS);
        for (const auto& face : fCorners)
            for (const uint32_t vertex : face) {
                const QelVector3& p = fPositions[vertex];
                const float light = 0.5f + 0.3f * p.y - 0.3f * p.x;
                glColor4f(light, light, light, 1);
                glVertex3f(p.x, p.y, p.z);
            }
        glEnd();
        glDisable(GL_CLIP_PLANE0);
    }

    void DrawCut() {
        QelDrawCut(fStage.Input(), fStage.View(), fStage.Target(), fOutline);
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    }

    ViewStage fStage{400};
    std::vector<QelVector3> fPositions;
    std::vector<std::array<uint32_t, 4>> fCorners;
    QelSectionOutline fOutline;
};

} // namespace

TEST_F(CutBall, ShowsASheetAndALineAroundTheBody) {
    QelClipPlaneSettings& cut = fStage.State().clipPlane;
    cut.alignment = 2;
    const float4 plane = *QelGetCrossSectionPlane(fStage.State());
    const float eyeSide = Dot4(plane, fStage.View().camera->GetEyePosition()) > 0 ? 1 : -1;
    const float z = -plane.w / plane.z, radius = std::sqrt(0.64f - z * z);
    const QelVector3 onLine = {0, radius, z}, beside = {0, 1, z}, inside = {0, 0, z};
    fStage.Clear(0, 0, 0, 0);
    DrawHalf(-eyeSide);
    DrawCut();

    const float4 line = fStage.At(onLine), sheet = fStage.At(beside);
    EXPECT_EQ(line.x, 1);
    EXPECT_EQ(line.z, 0);
    EXPECT_NEAR(sheet.z, cut.planeOpacity, 0.01f);
    EXPECT_NEAR(sheet.w, cut.planeOpacity, 0.01f);
    EXPECT_GT(fStage.At(inside).z, fStage.At(inside).x);

    // The near half covers the sheet, but not the line.
    DrawHalf(eyeSide);
    EXPECT_EQ(fStage.At(onLine).z, 0);
    EXPECT_FLOAT_EQ(fStage.At(inside).z, fStage.At(inside).x);
    if (HasFailure()) fStage.Save("cut.png");
}

// Smooth pictures are drawn larger than the host wants them.
TEST_F(CutBall, KeepsItsWideLineInSmoothPictures) {
    constexpr float kWidth = 20, kScale = 2;
    fStage.State().currentRenderSettings.lineWidth = kWidth;
    QelGLCamera camera = *fStage.View().camera;
    camera.SetScaleFactor(kScale);
    QelGLView view = fStage.View();
    view.camera = &camera;
    fStage.Clear();
    QelDrawCut(fStage.Input(), view, fStage.Target(), fOutline);
    const float4 plane = *QelGetCrossSectionPlane(fStage.State());
    const float x = -plane.w / plane.x;
    const float4 line = camera.ProjectPoint({x, std::sqrt(0.64f - x * x), 0});
    for (const float away : {0.0f, 0.4f * kWidth * kScale})
        EXPECT_EQ(fStage.At(line.x / 400, (line.y + away) / 400).z, 0) << away;
}

TEST_F(CutBall, IsQuietWhereNoCutBelongs) {
    QelRenderState& state = fStage.State();
    const auto isDrawn = [&] {
        fStage.Clear();
        DrawCut();
        return fStage.At(0.5f, 0.5f).w > 0;
    };
    EXPECT_TRUE(isDrawn());
    state.currentRenderSettings.face_style = k3DStyleFaceIDs;
    EXPECT_FALSE(isDrawn());
    state.currentRenderSettings.face_style = k3DStyleSmooth;
    state.currentRenderSettings.projection = QEL_PROJECT_UV;
    EXPECT_FALSE(isDrawn());
    state.currentRenderSettings.projection = QEL_PROJECT_SCREEN;
    state.clipPlane.offsetPercent = INFINITY;
    EXPECT_FALSE(isDrawn());
    state.clipPlane.offsetPercent = 0;
    state.clipPlane.enabled = 0;
    EXPECT_FALSE(isDrawn());
}
