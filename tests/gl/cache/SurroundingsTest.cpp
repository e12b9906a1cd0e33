#include "gl/cache/QelSurroundings.h"

#include "gl/camera/QelGLCamera.h"
#include "gl/frame/QelGLView.h"
#include "tests/gl/cache/CacheStage.h"

namespace {

class Surroundings : public CacheStage {
protected:
    Surroundings() : fGround(AddMaterial()) { fGround.isGroundPlaneMaterial = 1; }

    const QelImageBasedLight& Light() { return *fCacher->Surroundings().Light(); }
    // What falls on a surface that looks this way, in the space of the image.
    float RedFrom(float x, float y, float z) {
        const float4 normal(x, y, z, 1);
        return Dot4(normal, QelSSEMatrix(Light().irradiance.red) * normal);
    }

    QelMaterial& fGround;
};

TEST_F(Surroundings, LightTheSceneWithTheirImage) {
    AddLight(kQelLightImageBased);
    Hang(&fGround, QelImageBasedLightingMap,
         AddImage({.width = 256, .height = 128, .red = 255, .lowerHalfBlack = true}));
    Refresh();
    ASSERT_NE(Light().image, nullptr);
    EXPECT_EQ(fAsked.size(), 15u); // the image, its 13 blurred copies, and one for the light
    EXPECT_NE(Light().image->Pyramid(), kQelGLNoObject);
    // The first row in memory, the lowest, lies around +y.
    EXPECT_NEAR(RedFrom(0, -1, 0), 1, 0.1f);
    EXPECT_NEAR(RedFrom(0, 1, 0), 0, 0.1f);
    EXPECT_NEAR(RedFrom(1, 0, 0), 0.5f, 0.05f);

    Refresh();
    EXPECT_EQ(fAsked.size(), 15u);
    fImages[0].lowerHalfBlack = false;
    Update(0);
    Refresh();
    EXPECT_NEAR(RedFrom(0, 1, 0), 1, 0.1f);
}

TEST_F(Surroundings, ThrowShadowsFromTheirBrightestSide) {
    AddLight(kQelLightImageBased);
    Hang(&fGround, QelImageBasedLightingMap,
         AddImage({.width = 256, .height = 128, .red = 255, .lowerHalfBlack = true}));
    Refresh();
    EXPECT_LT(Light().sun.towards.y, -0.99f);
    EXPECT_GT(Light().sun.color.x, 0.4f);
    EXPECT_EQ(fCacher->Lights().Tally().infinite, 1);
    State().currentRenderSettings.render_shadows = 0;
    Refresh();
    EXPECT_EQ(fCacher->Lights().Tally().infinite, 0);
}

TEST_F(Surroundings, ShineInTheirColorWithoutAnImage) {
    QelLight& light = AddLight(kQelLightImageBased);
    light.color = {0.5f, 0, 0};
    Refresh();
    EXPECT_EQ(Light().image, nullptr);
    EXPECT_NEAR(RedFrom(0, 0, 1), 0.5f, 0.01f);
    light.color.x = 1;
    Refresh();
    EXPECT_NEAR(RedFrom(0.6f, 0.8f, 0), 1, 0.02f);
}

TEST_F(Surroundings, ShowAPictureBehindEachView) {
    Hang(&fGround, QelSphereEnvironmentMap, AddImage({800, 100, 9, 8, 7}));
    State().backgroundImageCount = 8;
    Refresh();
    ASSERT_EQ(fCacher->Surroundings().Pictures().size(), 8u);
    EXPECT_EQ(fCacher->Surroundings().Pictures()[7]->Width(), 100);
    EXPECT_EQ(fAsked.size(), 8u);
    Refresh();
    EXPECT_EQ(fAsked.size(), 8u);

    // Views that are larger than a texture may be, from a host that has no alpha.
    fImages[0] = {9000, 3000, 9, 8, 7, 3};
    State().backgroundImageCount = 3;
    Refresh();
    ASSERT_EQ(fCacher->Surroundings().Pictures().size(), 3u);
    for (const QelTextureStore::Ref& picture : fCacher->Surroundings().Pictures()) {
        EXPECT_EQ(picture->Width(), 1500);
        EXPECT_EQ(picture->Height(), 1500);
        EXPECT_EQ(At(picture->GLID(), 0.99f, 0.99f), (Pixel{9, 8, 7, 255}));
    }

    fImages[0].refuses = true;
    State().backgroundImageCount = 2;
    Refresh();
    EXPECT_TRUE(fCacher->Surroundings().Pictures().empty());
    State().backgroundImageCount = 1025;
    Refresh();
    EXPECT_TRUE(fCacher->Surroundings().Pictures().empty());
}

struct InBetweenImages : QelGLInBetweenImages {
    std::optional<QelGLInBetweenImage> GetImage(std::span<const QelTextureKey> sources,
                                                float wantedPosition, int wantedLevel) override {
        sourceCount = sources.size();
        position = wantedPosition;
        level = wantedLevel;
        return QelGLInBetweenImage{1234, 2, 1};
    }
    void SourceImagesChanged() override {}

    size_t sourceCount = 0;
    float position = 0;
    int level = 0;
};

TEST_F(Surroundings, ShowEachViewWhatLiesBehindIt) {
    Hang(&fGround, QelSphereEnvironmentMap, AddImage({6000, 1000, 9, 8, 7}));
    State().backgroundImageCount = 3;
    Refresh();
    const QelSurroundings& surroundings = fCacher->Surroundings();
    QelGLCamera camera;
    camera.SetTileRect({0, 0, 500, 1000});
    QelGLView view;
    view.camera = &camera;
    view.number.count = 3;
    for (view.number.index = 0; view.number.index < 3; ++view.number.index) // from the right
        EXPECT_EQ(surroundings.Behind(fInput, view)->texture,
                  surroundings.Pictures()[size_t(2 - view.number.index)]->GLID());

    InBetweenImages made;
    view.number.index = 1;
    view.number.count = 4;
    State().renderQuality = kRenderQualityHigh;
    EXPECT_EQ(surroundings.Behind(fInput, view, &made)->texture, 1234u);
    EXPECT_NEAR(made.position, 2 / 3.0f, 1e-6f);
    EXPECT_EQ(made.sourceCount, 3u);
    EXPECT_EQ(made.level, 1); // 2000 x 1000 pixels for 1000 x 500

    State().backgroundImageCount = 0;
    Refresh();
    EXPECT_FALSE(surroundings.Behind(fInput, view, &made));
}

} // namespace
