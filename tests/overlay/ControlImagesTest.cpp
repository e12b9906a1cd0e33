#include "tests/overlay/ControlStage.h"

#include <cstdlib>
#include <cstring>

#include "base/QelMemory.h"
#include "host/controls/OverlayImages.h"
#include "overlay/controls/QelControlShapes.h"

namespace {

using ControlImages = ControlStage;

TEST_F(ControlImages, StandUprightAtAnyDepth) {
    DrawPicture([](const QelControlFrame& frame) {
        QelControlShapes shapes(frame);
        const char* icons[] = {"Property3DDirectionalLight.png",
                               "Property3DSpotLight.png",
                               "Property3DPointLight.png",
                               "Pin_Selected.png",
                               "HUDHandleSM.png",
                               "Property3DSpotLight_Dk.png"};
        float x = -150;
        for (const char* icon : icons) {
            shapes.AddDisc(float4(x, 100, 60 + x, 1), 34, float4(0.9f, 0.8f, 0.5f, 1));
            shapes.AddIcon(icon, float4(x, 100, 60 + x, 1));
            x += 50;
        }
        shapes.AddIcon("$$$/Width=12.50 cm", float4(0, -50, 90, 1));
        shapes.DrawTriangles();
        shapes.DrawImages();
    });
    Save("icons");

    // The middle of the knob, and the corner of its disc.
    const auto [x, y] = PixelOf(float4(50, 100, 110, 1));
    EXPECT_GT(ColorAt(x, y)[2], 240);
    EXPECT_NEAR(ColorAt(x, y - 14)[2], 128, 3);
}

// A host whose images have gaps between their rows, three channels, or no size. It counts the
// blocks that the engine hasn't given back.
int gBlocks = 0;

void* CountedAllocate(uint64_t size) {
    ++gBlocks;
    return std::malloc(size);
}

void CountedFree(void* block) {
    if (block) --gBlocks;
    std::free(block);
}

int16_t ServeOddImage(const char* name, void* request, uint32_t) {
    auto* buffer = static_cast<QelDrawBuffer*>(request);
    const std::string wanted = name;
    const int width = wanted == "empty" ? 0 : 5, channels = wanted == "grey" ? 1 : 3;
    buffer->rowBytes = width * channels;
    buffer->sceneSize = {5, width};
    buffer->tileRect = {0, 0, 5, width};
    buffer->bitsPerPixel = 8;
    const size_t size = size_t(buffer->rowBytes) * 5;
    buffer->pixels = static_cast<uint8_t*>(CountedAllocate(size));
    std::memset(buffer->pixels, 200, size);
    return wanted == "refused" ? -1 : 0;
}

TEST_F(ControlImages, TakeWhatTheHostHasAndGiveItBack) {
    QelMemorySetHooks(CountedAllocate, CountedFree);
    QelPNGResourceManager images(&ServeOddImage);
    EXPECT_EQ(images.GetResource("three channels", 1)->width, 5);
    EXPECT_TRUE(images.GetResource("grey", 1));
    EXPECT_FALSE(images.GetResource("empty", 1));
    EXPECT_FALSE(images.GetResource("refused", 1));
    EXPECT_EQ(gBlocks, 0);
    QelMemorySetHooks(nullptr, nullptr);
}

TEST_F(ControlImages, AreSharedByTheirText) {
    QelPNGResourceManager images(&ServeEditorResource);
    const uint32_t texture = images.GetResource("$$$/Width=2 cm", 1)->texture;
    EXPECT_EQ(images.GetResource("$$$/Depth=2 cm", 1)->texture, texture);
    EXPECT_NE(images.GetResource("$$$/Width=3 cm", 1)->texture, texture);
    EXPECT_EQ(images.GetResource("$$$/Width=2 cm", 2)->height, 96); // for a fine screen
}

TEST_F(ControlImages, TellWhatTheyTakeOfTheCard) {
    QelPNGResourceManager images(&ServeEditorResource);
    EXPECT_EQ(images.GPUBytes(), 0);
    images.GetResource("HUDHandleSM.png", 1);
    EXPECT_EQ(images.GPUBytes(), 12 * 12 * 4);
    const auto text = images.GetResource("$$$/Width=2 cm", 1); // has smaller copies
    EXPECT_EQ(images.GPUBytes(), 12 * 12 * 4 + text->width * 48 * 8);
    images.ReleaseAll();
    EXPECT_EQ(images.GPUBytes(), 0);
}

} // namespace
