#include "engine/plan/QelMainCamera.h"

#include <random>

#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "tests/engine/EngineStage.h"

namespace {

// Boxes anywhere on a ground that is in view, or without a ground.
class Yard : public EngineStage {
public:
    Yard(uint32_t seed, int boxes) : EngineStage(160, 100), fRandom(seed) {
        DrawWithGL();
        RemoveMeshes();
        const float size = std::pow(10.0f, Between(-3, 4)); // of the yard
        for (int i = 0; i < boxes; ++i) {
            const QelVector3 low = {Between(-size, size), Between(0, size / 3),
                                    Between(-size, size)};
            const float side = size * Between(0.01f, 0.3f);
            const auto diagonal = [&](float u, float v) {
                return low + QelVector3{u * side, v * side, (u + v) / 2 * side};
            };
            things.push_back(&AddSurface(diagonal, 2, 2, 0));
        }
        Measure();
        record->overlayState.showGroundPlane = seed % 2;
        RenderState().fieldOfView = Between(10, 100);
        RenderState().pixelAspectRatio = Between(0.5f, 2);
        const QelVector3 eye = {Between(-3, 3) * size, Between(0, 1) * size, Between(-3, 3) * size};
        const QelVector3 at = {Between(-1, 1) * size, Between(0, 0.3f) * size,
                               Between(-1, 1) * size};
        RenderState().currentCameraPosition.position =
            ToPosition(CameraToWorld(eye, at, {Between(-1, 1), 1, 0}));
    }

    float Between(float from, float to) {
        return std::uniform_real_distribution<float>(from, to)(fRandom);
    }
    QelGLCamera Camera() { return QelMakeMainCamera(QelBindRecord(record.get())); }

    std::vector<QelDLNode*> things;

private:
    std::mt19937 fRandom;
};

// False if the camera looks elsewhere.
bool ExpectShown(const QelGLCamera& eye, const float4& point) {
    const float depth = -(eye.GetModelViewMatrix() * point).z;
    const float4 pixel = eye.ProjectPoint({point.x, point.y, point.z});
    if (pixel.x < 0 || pixel.x > 160 || pixel.y < 0 || pixel.y > 100) return false;
    if (!eye.IsOrthographic() && depth <= 0) return false;
    const QelDepthRange& range = eye.GetClipRange();
    const float tooNear =
        range.farPlane / 200000; // or the depth buffer would tell too little apart
    EXPECT_LE(depth, range.farPlane);
    EXPECT_TRUE(depth >= range.nearPlane || (!eye.IsOrthographic() && depth < tooNear)) << depth;
    return true;
}

// Where the lowest lines of sight meet the ground.
std::vector<float4> NearestGround(const QelGLCamera& eye, float height) {
    std::vector<float4> places;
    const float4 from = eye.GetEyePosition();
    for (const auto& [x, y] : {std::pair{0.01f, 0.01f}, {0.99f, 0.01f}, {0.01f, 0.99f}}) {
        const float4 ray = eye.UnprojectViewportPoint(x, y, 0.5f, QelViewPart::kWholeView) - from;
        const float4 place = from + ray * ((height - from.y) / ray.y);
        const float depth = -(eye.GetModelViewMatrix() * place).z;
        if (depth < eye.GetClipRange().farPlane) places.push_back(place); // it has an end
    }
    return places;
}

TEST(MainCamera, CutsNothingAwayThatIsInView) {
    int shown = 0;
    for (uint32_t seed = 0; seed < 400; ++seed) {
        SCOPED_TRACE(seed);
        Yard yard(seed, 1 + int(seed % 12));
        yard.RenderState().orthographic = seed % 5 == 0;
        yard.RenderState().orthographicScale = 3 * Length(Extent(yard.scene->globalBoundingBox));
        yard.Settings().stereoEnabled = seed % 3 == 0;
        yard.Settings().eyeSeparation = 100;
        // The host may place a thing far from where it was modelled.
        yard.things[0]->matrix.m[12] = yard.Between(-9, 9) * yard.scene->globalBoundingBox.xMax;
        const QelGLCamera camera = yard.Camera();
        for (const float side : {-1, 0, 1}) {
            if (side != 0 && !yard.Settings().stereoEnabled) continue;
            const QelGLCamera eye = camera.MakeOffsetViewCamera(side, yard.Settings());
            for (const QelDLNode* thing : yard.things)
                for (int i = 0; i < thing->mesh->vertices; ++i)
                    shown += ExpectShown(
                        eye, QelSSEMatrix(thing->matrix) * ToPoint(thing->mesh->vertex[i]));
            if (!yard.record->overlayState.showGroundPlane || eye.IsOrthographic()) continue;
            for (const float4& place : NearestGround(eye, yard.scene->globalBoundingBox.yMin))
                shown += ExpectShown(eye, place);
        }
    }
    EXPECT_GT(shown, 4000);
}

// It makes the scene endless, but lies beside the view.
TEST(MainCamera, ShowsAModelWithAStrayVertex) {
    EngineStage stage;
    stage.DrawWithGL();
    stage.scene->meshList->vertex[0].x = 1e7f;
    stage.Measure();
    const QelGLCamera camera = QelMakeMainCamera(QelBindRecord(stage.record.get()));
    EXPECT_LT(camera.GetClipRange().nearPlane, 5); // where the ball begins
}

// A damaged matrix takes it far out of the scene that the host has measured.
TEST(MainCamera, ShowsAModelBesideAStrayOne) {
    EngineStage stage;
    stage.DrawWithGL();
    stage.AddBall({0, 0, -3}, 1, 0).matrix[14] = -1e20f;
    const QelGLCamera camera = QelMakeMainCamera(QelBindRecord(stage.record.get()));
    EXPECT_LT(camera.GetClipRange().nearPlane, 5); // where the first ball begins
}

// Through a long lens: a thin sign hangs on the wall, and pipes run behind it.
TEST(MainCamera, TellsThinThingsApartFromFarAway) {
    EngineStage stage(320, 200);
    stage.DrawWithGL();
    stage.RemoveMeshes();
    stage.AddMaterial({0.1f, 0.7f, 0.2f});
    const auto hang = [&](float width, float height, float z, int material) {
        const auto sheet = [=](float u, float v) {
            return QelVector3{(u - 0.5f) * width, 2 + (v - 0.5f) * height, z};
        };
        stage.AddSurface(sheet, 1, 1, material);
    };
    hang(10, 4, 0, 0);
    hang(4, 1, 0.05f, 1);
    for (const float height : {1.4f, 2.0f, 3.0f})
        hang(8, height, -0.05f, 0);
    stage.Measure();
    stage.record->overlayState.showGroundPlane = 1;
    stage.RenderState().fieldOfView = 2;
    stage.RenderState().currentCameraPosition.position =
        ToPosition(CameraToWorld({80, 6, 160}, {0, 2, 0}, {0, 1, 0}));
    stage.Settings().render_shadows = 0;
    stage.Settings().render_edges = 1;
    stage.Settings().lineWidth = 2;
    stage.Settings().creaseAngle = 5; // no diagonals
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    stage.Save("sign.png");

    const QelGLCamera camera = QelMakeMainCamera(QelBindRecord(stage.record.get()));
    int wrong = 0;
    for (float x = -4.6f; x < 4.6f; x += 0.05f)
        for (float y = 0.3f; y < 3.7f; y += 0.05f) {
            const float toBorder = std::max(std::fabs(x) - 2, std::fabs(y - 2) - 0.5f);
            if (std::fabs(toBorder) < 0.15f) continue; // the sign's own lines
            const float4 place = camera.ProjectPoint({x, y, 0});
            const auto [red, green, blue, alpha] = stage.At(int(place.x), int(place.y));
            wrong += toBorder < 0 ? green <= 2 * red : red <= 2 * green;
        }
    EXPECT_EQ(wrong, 0);
}

} // namespace
