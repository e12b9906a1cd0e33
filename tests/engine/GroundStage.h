// A red ball on the ground, for pictures that OpenGL and the ray tracer have to make alike.
#pragma once

#include "editing/operations/QelGroundPlaneMesh.h"
#include "scene/lists/QelRecordList.h"
#include "tests/engine/EngineStage.h"

class GroundStage : public EngineStage {
public:
    explicit GroundStage(bool drawn, QelLightType type = kQelLightInfinite)
        : EngineStage(320, 200), fDrawn(drawn) {
        QelLight& sun = *scene->lightList;
        sun.specularOn = sun.isOn = type == kQelLightInfinite;
        if (type != kQelLightInfinite) {
            QelLight& lamp = AddLight(type, {2, 3, 1.5f}, {0, -0.5f, 0});
            lamp.falloff = 60;
            lamp.hotspot = 50;
        }
        ground = &AddMaterial({0, 0, 0});
        ground->ambient = {0, 0, 0};
        ground->specular = {1, 1, 1};
        ground->isGroundPlaneMaterial = 1;
        QelMesh* plane =
            QelCreateGroundPlaneMesh(scene->globalBoundingBox, scene->upAxis, 16, 1, true);
        QelAppendRecord(&scene->meshList, plane);
        AddNode(QelDLGeometryNode).mesh = plane;
        LookFrom({0, 1.5f, 7}, {0, -0.4f, 0});
        RenderState().fieldOfView = 35;
        RenderState().pixelAspectRatio = 1;
        RenderState().documentScale.scale = 1;
        PlaceLights();
        QelInitRenderSettingsNoFaces(&RenderState().contextRenderSettings);
        if (!drawn) return;
        DrawWithGL();
        RenderState().shadowQuality = 5;
    }

    void Show(const std::string& name) {
        int& pass = RenderState().progressivePass;
        for (pass = 0; pass < (fDrawn ? 1 : 4); ++pass)
            EXPECT_EQ(Render(), QEL_ERROR_NONE);
        Save(name + (fDrawn ? "-drawn.png" : "-traced.png"));
    }

    QelMaterial* ground;

private:
    const bool fDrawn;
};

// The mean difference of what is seen of the red, and of the alpha.
inline double Difference(const HostStage& a, const HostStage& b) {
    double sum = 0;
    for (int y = 0; y < 200; ++y)
        for (int x = 0; x < 320; ++x) {
            const HostStage::Pixel p = a.At(x, y), q = b.At(x, y);
            sum += std::abs(p.red - q.red) * p.alpha / 255 + std::abs(p.alpha - q.alpha);
        }
    return sum / (320 * 200);
}
