#include "gl/materials/QelSurfaceBinder.h"

#include <cmath>
#include <numeric>
#include <utility>

#include "gl/frame/QelFaceFilter.h"
#include "gl/passes/view/QelDrawScene.h"
#include "gl/textures/QelHostImage.h"
#include "gl/textures/QelTextureUpload.h"
#include "math/QelVector.h"
#include "records/print/QelPrintMaterial.h"
#include "scene/lights/QelLights.h"
#include "scene/print/QelPrintDefaults.h"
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
        Draw(style, shown);
        return At(kSize / 2);
    }

    // In the middle row.
    static Pixel At(int column) {
        uint8_t pixel[4];
        glReadPixels(column, kSize / 2, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
        return {pixel[0], pixel[1], pixel[2], pixel[3]};
    }

    void Draw(QelRenderStyle style, QelMapType shown = QelDiffuseMap) {
        Refresh();
        QelGLView view;
        view.camera = &fCamera;
        QelGLTarget target;
        target.width = target.height = kSize;
        target.supports = &fContext.ContextSupports();
        QelRenderMode mode;
        mode.shading = style;
        mode.mapSlot = shown;
        const QelPassInput pass = {fInput, view, target, *fCacher};
        glViewport(0, 0, kSize, kSize);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        QelSurfaceBinder binder(pass, mode, QelMaterialShare::kAll);
        QelDrawScene(pass, mode, QelFaceFilter(), binder);
    }

    QelGLCamera fCamera;
};

TEST_F(SurfaceBinder, ShowsTheMapThatTheHostAsksFor) {
    Hang(&AddMaterial(), QelReflectivityMap, AddImage({16, 16, 40, 80, 120}));
    AddSquare(0);
    EXPECT_EQ(Middle(k3DStyleUnlitTexture, QelReflectivityMap), (Pixel{40, 80, 120, 255}));
    EXPECT_EQ(Middle(k3DStyleUnlitTexture, QelMapType(99)), Middle(k3DStyleUnlitTexture));
}

TEST_F(SurfaceBinder, ShowsATextureOfTheEngineInPlaceOfAnImage) {
    QelMaterial& material = AddMaterial();
    material.specular = {0, 0, 0};
    Hang(&material, QelDiffuseMap, AddImage({16, 16, 40, 80, 120}));
    AddSquare(0);
    AddLight(kQelLightInfinite);
    constexpr uint8_t kGreen[] = {0, 255, 0, 255};
    QelHostImage image;
    image.pixels = kGreen;
    image.width = image.height = image.rowPixels = 1;
    QelTextureOverride painted = {.map = "another", .texture = QelUploadTexture(image)};
    fInput.textureOverride = &painted;
    for (const bool hasPrograms : {true, false}) {
        if (!hasPrograms) State().shaderProviderFunction = nullptr;
        painted.map = "another";
        EXPECT_GT(Middle(k3DStyleSmooth)[2], 20);
        painted.map = material.maps[QelDiffuseMap].map;
        EXPECT_GT(Middle(k3DStyleSmooth)[1], 20);
        EXPECT_EQ(Middle(k3DStyleSmooth)[2], 0);
    }
    QelDeleteTexture(&painted.texture);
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

TEST_F(SurfaceBinder, TakesWhatIsNoNumberForZero) {
    QelMaterial& material = AddMaterial();
    material.diffuse = {0.5f, 0.5f, 0.5f};
    AddSquare(0);
    AddLight(kQelLightInfinite);
    float* const numbers[] = {&material.transparency, &material.shininess,  &material.roughness,
                              &material.ior,          &material.specular.x, &material.emissive.y};
    for (float* number : numbers) {
        const float before = std::exchange(*number, 0.0f);
        const Pixel expected = Middle(k3DStyleSmooth);
        EXPECT_GT(expected[0], 20);
        for (const float rubbish : {std::nanf(""), HUGE_VALF}) {
            *number = rubbish;
            EXPECT_EQ(Middle(k3DStyleSmooth), expected) << number - numbers[0] << " " << rubbish;
        }
        *number = before;
    }
}

TEST_F(SurfaceBinder, ShowsThePrintedBumpsThatTheHostWants) {
    QelMaterial& material = AddMaterial();
    material.diffuse = {0.5f, 0.5f, 0.5f};
    Hang(&material, QelBumpMap,
         AddImage({.width = 8, .height = 8, .red = 255, .lowerHalfBlack = true}));
    QelDLNode& square = AddSquare(0);
    square.mesh->bbox = {-1, 1, 0, -1, 1, 0, 0, 0, 0};
    QelLight& light = AddLight(kQelLightInfinite);
    const QelVector3 above = {0, 1, 1}, origin = {0, 0, 0};
    QelLightSetPositionAndTarget(&light, &above, &origin);
    square.nextSibling->matrix = light.transform;
    QelPrintSettings& print = Record().printSettings;
    QelInitPrintSettings(&print);
    State().printPreview = &print;
    fInput.print = &print;
    const int bumpy = Middle(k3DStyleSmooth)[0];
    print.bumpMapsEnabled = 0;
    const int smooth = Middle(k3DStyleSmooth)[0];
    EXPECT_GT(smooth, 20);
    EXPECT_GT(std::abs(bumpy - smooth), 5) << "the step between the halves of the map";
    print.bumpMapsEnabled = 1;
    print.reliefMapsEnabled = 0;
    EXPECT_EQ(Middle(k3DStyleSmooth)[0], smooth);
    print.reliefMapsEnabled = 1;
    print.previewBumpScale = 0;
    EXPECT_EQ(Middle(k3DStyleSmooth)[0], smooth);
}

TEST_F(SurfaceBinder, LeavesHolesInAPrintWhereTheOpacityIsLow) {
    QelMaterial& material = AddMaterial();
    material.emissive = {1, 1, 1};
    Hang(&material, QelOpacityMap, AddImage({16, 16, 100, 100, 100}));
    AddSquare(0);
    QelPrintSettings& print = Record().printSettings;
    QelInitPrintSettings(&print);
    State().printPreview = &print;
    fInput.print = &print;
    print.OpacityThreshold = 0.3f;
    EXPECT_GT(Middle(k3DStyleSmooth)[0], 20);
    print.OpacityThreshold = 0.5f;
    EXPECT_EQ(Middle(k3DStyleSmooth)[0], 0);
    print.reliefMapsEnabled = 0;
    EXPECT_GT(Middle(k3DStyleSmooth)[0], 20);
}

TEST_F(SurfaceBinder, RoughensPreviewedPrints) {
    AddMaterial().diffuse = {0.5f, 0.5f, 0.5f};
    QelDLNode& square = AddSquare(0);
    QelLight& light = AddLight(kQelLightInfinite);
    const QelVector3 aside = {1, 0, 1}, origin = {0, 0, 0};
    QelLightSetPositionAndTarget(&light, &aside, &origin);
    square.nextSibling->matrix = light.transform;
    const auto print = std::make_unique<QelPrintMaterial>();
    print->PreviewVolumeNoiseDisplay = {1, {}, 2, 1.5f, 5, 0};
    Record().printSettings.Materials = print.get();
    Record().printSettings.materialCount = 1;
    State().printPreview = print.get();
    const Pixel smooth = Middle(k3DStyleSmooth);
    EXPECT_GT(smooth[0], 20);
    print->PreviewVolumeNoiseDisplay.NoiseMagnitude = 0.5f;
    const Pixel rough = Middle(k3DStyleSmooth);
    EXPECT_GT(std::abs(rough[0] - smooth[0]), 10);

    for (const QelVector3 up : {QelVector3{1, 0, 0}, {0, -1, 0}, {1, 1, 0}}) {
        State().currentCameraPosition.position = ToPosition(CameraToWorld({0, 0, 6}, {}, up));
        fCamera.SetFromRenderState(QelCameraSetup(fScene, State()));
        EXPECT_NEAR(Middle(k3DStyleSmooth)[0], rough[0], 2) << "the grain turned with the camera";
    }
}

} // namespace
