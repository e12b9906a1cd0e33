/*
 * Tests what the cameras inherit from their base class: the eye offset and the color channels of
 * each view, and how a scene takes over a camera and updates it. ViewCamera stands in for a real
 * camera and notes what it is called with.
 */
#include "zyn/cameras/Camera.h"

#include <gtest/gtest.h>

#include "../SceneParts.h"
#include "zyn/scene/Scene.h"

namespace {

using namespace ZYN;

class ViewCamera : public Camera {
    ZYN_ASSET_TYPE(ViewCamera, Camera)

public:
    ViewCamera() = default;
    // Sets the inherited fields directly, so no update is needed before they are read.
    ViewCamera(bool anaglyph, int scheme, int horizontalViews) {
        mbAnaglyph = anaglyph;
        mnAnaglyphScheme = scheme;
        mnHorizontalViews = horizontalViews;
    }
    void update(int32_t width, int32_t height) override { mnPixels = width * height; }
    float4 viewDirection(const float4&) const override { return {0, 0, -1, 0}; }
    void generatePacket(RayPacket4*, RenderContext&, float offset) const override {
        mfLastOffset = offset;
    }

    int32_t mnPixels = 0;
    mutable float mfLastOffset = 99;
};

TEST(Camera, EachViewHasItsEyeAndItsChannels) {
    // Five horizontal views spread evenly from 1 to -1, so view 1 is at 1 - 2 * 1 / 4 = 0.5. With
    // anaglyph stereo the horizontal view doesn't matter and the offset is 2 * view - 1. The
    // scheme decides whether the middle color channel goes with the first or the second eye.
    struct {
        bool mbAnaglyph;
        int mnScheme, mnHorizontalViews;
        int mnView, mnHorizontalView;
        float mfOffset;
        CHANNEL_WRITE_MODE mWrites;
    } const cases[] = {
        {false, 0, 1, 0, 0, 0, WRITE_ALL},    {false, 0, 5, 0, 0, 1, WRITE_ALL},
        {false, 0, 5, 0, 1, 0.5f, WRITE_ALL}, {false, 0, 5, 0, 4, -1, WRITE_ALL},
        {true, 0, 5, 0, 3, -1, WRITE_0},      {true, 0, 1, 1, 0, 1, WRITE_12},
        {true, 0, 1, 2, 0, 3, WRITE_3}, // only written, never traced
        {true, 1, 1, 0, 0, -1, WRITE_01},     {true, 1, 1, 1, 0, 1, WRITE_2},
        {true, 1, 1, 2, 0, 3, WRITE_3},
    };
    for (const auto& c : cases) {
        const Ref<ViewCamera> camera(new ViewCamera(c.mbAnaglyph, c.mnScheme, c.mnHorizontalViews));
        EXPECT_EQ(camera->viewChannelSelector(c.mnView), c.mWrites);
        EXPECT_EQ(camera->eyeOffset(c.mnView, c.mnHorizontalView), c.mfOffset);
    }
}

TEST(Camera, TheSceneUpdatesItForTheFrame) {
    const Ref<Scene> scene(new Scene);
    const Ref<ViewCamera> camera(new ViewCamera);
    const uint32_t stamp = camera->getChangeStamp();
    scene->setCamera(camera);
    // Giving the camera to a scene stamps it as changed, though none of its settings were touched.
    EXPECT_TRUE(IsLaterStamp(camera->getChangeStamp(), stamp));
    EXPECT_TRUE(scene->prepareCamera(20, 10));
    // The size of the frame is passed on to update, which notes 20 * 10.
    EXPECT_EQ(camera->mnPixels, 200);

    camera->setTransformer(MoveBy(1, 2, 3));
    EXPECT_TRUE(camera->getTransformer());
    scene->setCamera(nullptr);
    EXPECT_FALSE(scene->getCamera());
}

} // namespace
