// The ray tracer's scene is kept from one render to the next.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <functional>
#include <optional>
#include <random>
#include <vector>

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
        {"catcher, told at one of its uses",
         [&] {
             ball->mesh->shadowCatcher = 1;
             ++ball->timestamp;
         }},
        {"no catcher any more",
         [&] {
             ball->mesh->shadowCatcher = 0;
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

namespace {

// Balls over a floor, several of each mesh, which the host moves, bends, adds and removes. It tells
// of a change at one of a mesh's uses.
class EditedCrowd {
public:
    explicit EditedCrowd(HostStage* stage) : fStage(*stage) {
        for (int i = 0; i < 3; ++i) {
            const float radius = 0.3f + 0.1f * float(i);
            const auto ball = [=](float u, float v) {
                const float around = 6.2831853f * u, up = 3.1415927f * (v - 0.5f);
                return QelVector3{radius * std::cos(up) * std::sin(around), radius * std::sin(up),
                                  radius * std::cos(up) * std::cos(around)};
            };
            fUses.push_back(&fStage.AddSurface(ball, 8, 5, 0));
            fMeshes.push_back(fUses.back()->mesh);
            Move(fUses.back());
        }
        for (int i = 0; i < 12; ++i)
            Add();
    }

    void Edit() {
        QelDLNode* use = fUses[Below(fUses.size())];
        const size_t what = Below(6);
        if (what == 0) return Add();
        if (what == 1 && fUses.size() > 8) {
            use->nodetype = QelDLGroupNode;
            use->mesh = nullptr;
            std::erase(fUses, use);
            return;
        }
        if (what == 2 || what == 3) Bend(use->mesh);
        if (what != 3) Move(use);
        if (what != 4) ++use->timestamp; // nor does every move come with a stamp
    }

private:
    size_t Below(size_t end) { return fRandom() % end; }
    float Between(float low, float high) { return low + (high - low) * float(Below(1000)) / 1000; }
    void Add() {
        QelDLNode& use = fStage.AddNode(QelDLGeometryNode);
        use.mesh = fMeshes[Below(fMeshes.size())];
        Move(&use);
        fUses.push_back(&use);
    }
    void Move(QelDLNode* use) {
        use->matrix.m[12] = Between(-2, 2);
        use->matrix.m[13] = Between(0.2f, 2);
        use->matrix.m[14] = Between(-2, 2);
    }
    void Bend(QelMesh* mesh) {
        const float height = Between(0.5f, 1.8f);
        for (int32_t i = 0; i < mesh->vertices; ++i)
            mesh->vertex[i].y *= height;
    }

    HostStage& fStage;
    std::vector<QelMesh*> fMeshes;
    std::vector<QelDLNode*> fUses;
    std::mt19937 fRandom;
};

} // namespace

TEST(KeptScene, HasEveryFaceInItsPlaceAfterAnyEdit) {
    HostStage stage(kWidth, kHeight);
    stage.AddMaterial({0.8f, 0.8f, 0.8f});
    stage.AddSurface(
        [](float u, float v) {
            return QelVector3{8 * u - 4, 0, 4 - 8 * v};
        },
        40, 40, 0);
    EditedCrowd crowd(&stage);
    stage.LookFrom({0, 4, 6}, {0, 0.9f, 0}, 40);
    stage.state->renderQuality = kRenderQualityLow;
    stage.state->currentRenderSettings.face_style = k3DStyleFaceIDs;
    QelRayTracer tracer;
    for (int step = 0; step < 150; ++step) {
        EXPECT_EQ(stage.Render(&tracer).status, QelRaytraceResult::Done);
        const std::vector<uint8_t> kept = stage.pixels;
        QelRayTracer another;
        stage.Render(&another);
        int different = 0;
        for (size_t i = 0; i < kept.size(); i += 4)
            different += !std::equal(&kept[i], &kept[i] + 4, &stage.pixels[i]);
        EXPECT_LE(different, 3) << step; // a ray along an edge may meet either face
        crowd.Edit();
    }
}

TEST(KeptScene, ShowsAnImageAnewWhereItIsColourAndRelief) {
    HostStage stage(kWidth, kHeight);
    float steps = 0;
    QelMaterial& material = stage.AddMaterial({1, 1, 1});
    stage.AddMap(&material, QelDiffuseMap, 64, 64, [&](float u, float) {
        const float height = 0.5f + 0.5f * (steps * u - std::floor(steps * u));
        return QelVector4{height, height, height, 1};
    });
    material.maps[QelBumpMap] = material.maps[QelDiffuseMap];
    material.maps[QelBumpMap].strength = 1;
    stage.AddFloor(4, 0);
    stage.AddLight(kQelLightInfinite, {5, 3, 0}, {0, 0, 0});
    stage.LookFrom({0, 5, 0.1f}, {0, 0, 0}, 30);
    stage.state->renderQuality = kRenderQualityLow;
    QelRayTracer tracer;
    stage.Render(&tracer);
    steps = 8;
    QelTextureKey key = {};
    key.fQuillmereID = material.maps[QelDiffuseMap].textureID;
    strcpy(key.name, material.maps[QelDiffuseMap].textureName);
    tracer.UpdateTexture(key, {}, *stage.state, stage.displayList);
    stage.Render(&tracer);
    const std::vector<uint8_t> kept = stage.pixels;
    QelRayTracer another;
    stage.Render(&another);
    EXPECT_LT(DifferenceOf(kept, stage.pixels), 3);
}

TEST(KeptScene, ShowsFacesBehindACatcherAfterLinesAlone) {
    HostStage stage(kWidth, kHeight);
    stage.AddMaterial({0.8f, 0.1f, 0.1f});
    stage.AddBall({0, 0, 0}, 1, 0);
    const auto pane = [](float u, float v) { return QelVector3{4 * u - 2, 4 * v - 2, 2}; };
    QelMesh& catcher = *stage.AddSurface(pane, 1, 1, 0).mesh;
    catcher.shadowCatcher = 1;
    catcher.castShadows = 0;
    stage.AddLight(kQelLightInfinite, {2, 4, 5}, {0, 0, 0});
    stage.LookFrom({0, 0, 6}, {0, 0, 0}, 30);
    QelRenderSettings& settings = stage.state->currentRenderSettings;
    QelRayTracer tracer;
    std::swap(settings.render_faces, settings.render_edges);
    EXPECT_EQ(stage.Render(&tracer).status, QelRaytraceResult::Done);
    std::swap(settings.render_faces, settings.render_edges);
    EXPECT_EQ(stage.Render(&tracer).status, QelRaytraceResult::Done);
    const HostStage::Pixel ball = stage.At(kWidth / 2, kHeight / 2);
    EXPECT_EQ(ball.alpha, 255);
    EXPECT_GT(ball.red, 2 * ball.green);
}
