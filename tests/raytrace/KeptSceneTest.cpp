// The ray tracer's scene is kept from one render to the next.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <functional>
#include <optional>

#include "tests/raytrace/HostStage.h"

namespace {

constexpr int kWidth = 72, kHeight = 48;

// The largest difference between the mean colours of small parts: the noise may be another.
int DifferenceOf(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b) {
    constexpr int kSide = 12;
    std::array<int, 4 * (kWidth / kSide) * (kHeight / kSide)> sums = {};
    for (int i = 0; i < kWidth * kHeight; ++i) {
        const int part = i / kWidth / kSide * (kWidth / kSide) + i % kWidth / kSide;
        for (int channel = 0; channel < 4; ++channel)
            sums[4 * part + channel] += a[4 * i + channel] - b[4 * i + channel];
    }
    const auto [least, most] = std::ranges::minmax(sums);
    return std::max(-least, most) / (kSide * kSide);
}

} // namespace

TEST(KeptScene, ShowsEveryChangeAsANewOneWould) {
    HostStage stage(kWidth, kHeight);
    stage.AddMaterial({0.8f, 0.2f, 0.15f});
    stage.AddMaterial({0.7f, 0.7f, 0.7f});
    QelDLNode* ball = &stage.AddBall({0, 1, 0}, 1, 0);
    QelDLNode* copy = &stage.AddBall({0, 1, 0}, 1, 0);
    copy->mesh = ball->mesh;
    copy->matrix.m[12] = -2;
    stage.AddFloor(8, 1);
    QelDLNode* ground = &stage.AddFloor(30, 1);
    ground->mesh->meshKind = kQelMeshGroundPlane;
    ground->mesh->shadowCatcher = 1;
    stage.AddLight(kQelLightInfinite, {3, 6, 4}, {0, 0, 0});
    stage.LookFrom({0, 2.5f, 7}, {0, 0.9f, 0}, 30);
    QelRayTracer tracer;

    QelRenderState& state = *stage.state;
    QelRenderSettings& settings = state.currentRenderSettings;
    QelMaterial& grey = *stage.displayList.materials.begin()[1];
    QelLight& sun = *stage.scene->lightList;
    const auto stripes = [](float u, float) {
        return QelVector4{u < 0.4f ? 1.0f : 0.0f, 0, 0.8f, 1};
    };
    QelMaterial& surroundings = stage.AddSurroundings(64, 32, stripes);
    stage.AddMap(&surroundings, QelSphereEnvironmentMap, 64, 32, stripes);
    QelLight& sky = *sun.next;
    state.renderQuality = kRenderQualityLow;
    settings.lineWidth = 0.05f;
    std::optional<QelVector4> clipPlane;

    const std::pair<const char*, std::function<void()>> changes[] = {
        {"map", [&] { stage.AddMap(&grey, QelDiffuseMap, 16, 16, stripes); }},
        {"unknown map", [&] { stage.AddMap(&grey, QelDiffuseMap, 0, 0, stripes); }},
        {"no map", [&] { grey.maps[QelDiffuseMap].textureID = -1; }},
        {"no shadows", [&] { settings.render_shadows = 0; }},
        {"sky turned",
         [&] { sky.transform = QelMatrix{0, 0, 1, 0, 0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 0, 1}; }},
        {"sky seen", [&] { state.backgroundFromIBL = 1; }},
        {"document's image", [&] { state.backgroundImageCount = 1; }},
        {"no image", [&] { state.backgroundImageCount = 0; }},
        {"sky off", [&] { sky.specularOn = 0; }},
        {"sky on", [&] { sky.specularOn = 1; }},
        {"clip plane",
         [&] {
             clipPlane = QelVector4{0, -1, 0, 1.2f};
         }},
        {"no clip plane", [&] { clipPlane.reset(); }},
        {"edges", [&] { settings.render_edges = 1; }},
        {"width in the scene's units", [&] { settings.edgeWorldUnits = 1; }},
        {"view from behind",
         [&] {
             stage.LookFrom({0, 2.5f, -7}, {0, 0.9f, 0}, 30);
         }},
        {"only edges", [&] { settings.render_faces = 0; }},
        {"only points", [&] { std::swap(settings.render_edges, settings.render_points); }},
        {"faces", [&] { std::swap(settings.render_faces, settings.render_points); }},
        {"place", [&] { ball->matrix.m[12] = 1; }},
        {"mesh, told at one of its uses",
         [&] {
             for (int i = 0; i < ball->mesh->vertices; ++i)
                 ball->mesh->vertex[i].y *= 0.5f;
             ++ball->timestamp;
         }},
        {"new material",
         [&] {
             stage.AddMaterial({0, 1, 1});
         }},
        {"sky without its image", [&] { surroundings.isGroundPlaneMaterial = 0; }},
        {"clear ground", [&] { grey.transparency = grey.isGroundPlaneMaterial = 1; }},
        {"ground", [&] { grey.transparency = 0; }},
        {"print preview", [&] { state.printPreview = &state; }},
        {"no print preview", [&] { state.printPreview = nullptr; }},
        {"face ids", [&] { settings.face_style = k3DStyleFaceIDs; }},
        {"colours", [&] { settings.face_style = k3DStyleRayTraced; }},
    };
    for (const auto& [name, change] : changes) {
        change();
        const auto render = [&](QelRayTracer* by) {
            QelRaytraceRequest request = stage.Request();
            request.clipPlane = clipPlane;
            request.groundPlane = ground->mesh;
            request.defaultLights = &sun;
            request.ambientColor = {0.1f, 0.1f, 0.1f};
            EXPECT_EQ(by->DoRaytrace(request).status, QelRaytraceResult::Done) << name;
            return stage.pixels;
        };
        const std::vector<uint8_t> kept = render(&tracer);
        QelRayTracer another;
        const std::vector<uint8_t> made = render(&another);
        EXPECT_LT(DifferenceOf(kept, made), 5) << name;
    }
}
