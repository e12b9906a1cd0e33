#include "gl/materials/QelSurfaceBinder.h"

#include <cmath>

#include "gl/frame/QelFaceFilter.h"
#include "gl/passes/QelDrawScene.h"
#include "records/print/QelPrintMaterial.h"
#include "tests/gl/ViewStage.h"
#include "tests/gl/cache/CacheStage.h"

namespace {

// A square that fills the middle of a small picture.
class SurfaceBinder : public CacheStage {
protected:
    static constexpr int kSize = 64;

    SurfaceBinder() {
        fScene.globalBoundingBox = State().initialBoundingBox = {-1, 1, 0, -1, 1, 0, -1, 1, 0};
        State().objectPlacement.scales = {1, 1, 1};
        State().pixelAspectRatio = 1;
        State().fieldOfView = 30;
        State().currentCameraPosition.position =
            ToPosition(CameraToWorld({0, 0, 6}, {0, 0, 0}, {0, 1, 0}));
        QelDrawBuffer buffer = {};
        buffer.sceneSize = {kSize, kSize};
        buffer.tileRect = buffer.allTileRect = {0, 0, kSize, kSize};
        fCamera.SetViewParameters(buffer);
        fCamera.SetFromRenderState(QelCameraSetup(fScene, State()));
    }

    Pixel Middle(QelRenderStyle style, QelMapType shown = QelDiffuseMap) {
        Refresh();
        QelGLView view;
        view.camera = &fCamera;
        QelGLTarget target;
        target.width = target.height = kSize;
        target.supports = &fContext.ContextSupports();
        QelRenderMode mode;
        mode.shading = style;
        mode.mapSlot = shown;
        const QelGLPass pass = {fInput, view, target, *fCacher};
        glViewport(0, 0, kSize, kSize);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        QelSurfaceBinder binder(pass, mode, QelMaterialShare::kAll);
        QelDrawScene(pass, mode, QelFaceFilter(), binder);
        uint8_t pixel[4];
        glReadPixels(kSize / 2, kSize / 2, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
        return {pixel[0], pixel[1], pixel[2], pixel[3]};
    }

    QelGLCamera fCamera;
};

TEST_F(SurfaceBinder, ShowsTheMapThatTheHostAsksFor) {
    Hang(&AddMaterial(), QelReflectivityMap, AddImage({16, 16, 40, 80, 120}));
    AddSquare(0);
    EXPECT_EQ(Middle(k3DStyleUnlitTexture, QelReflectivityMap), (Pixel{40, 80, 120, 255}));
    EXPECT_EQ(Middle(k3DStyleUnlitTexture, QelMapType(99)), Middle(k3DStyleUnlitTexture));
}

TEST_F(SurfaceBinder, FadesPaintWhereTheSurfaceTurnsAway) {
    AddMaterial();
    QelDLNode& node = AddSquare(0);
    const float cosine = 0.5f, sine = std::sqrt(0.75f);
    node.matrix.m[0] = node.matrix.m[10] = cosine;
    node.matrix.m[2] = sine;
    node.matrix.m[8] = -sine;
    EXPECT_EQ(Middle(k3DStylePaintMask)[0], 255);
    State().facingFalloffStart = 0.75f;
    State().facingFalloffEnd = 0.25f;
    EXPECT_NEAR(Middle(k3DStylePaintMask)[0], 128, 6);
}

TEST_F(SurfaceBinder, SwitchesOffTheLightOfTheMaterials) {
    QelMaterial& material = AddMaterial();
    material.diffuse = {0, 0, 0};
    material.emissive = {1, 0, 0};
    AddSquare(0);
    EXPECT_EQ(Middle(k3DStyleSmooth)[0], 255);
    State().currentRenderSettings.unlitMaterials = 1;
    EXPECT_EQ(Middle(k3DStyleSmooth)[0], 0);
}

TEST_F(SurfaceBinder, RoughensPreviewedPrints) {
    AddMaterial().diffuse = {0.5f, 0.5f, 0.5f};
    AddSquare(0);
    AddLight(kQelLightInfinite);
    const auto print = std::make_unique<QelPrintMaterial>();
    print->PreviewVolumeNoiseDisplay = {1, {}, 2, 1.5f, 5, 0};
    Record().printSettings.Materials = print.get();
    Record().printSettings.materialCount = 1;
    State().printPreview = print.get();
    const Pixel smooth = Middle(k3DStyleSmooth);
    EXPECT_GT(smooth[0], 20);
    print->PreviewVolumeNoiseDisplay.NoiseMagnitude = 0.5f;
    EXPECT_GT(std::abs(Middle(k3DStyleSmooth)[0] - smooth[0]), 10);
}

} // namespace
