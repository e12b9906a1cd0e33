// Pixels that show a view in each of their colours.
#include "raytrace/picture/QelMixColors.h"

#include <gtest/gtest.h>

#include "math/float4.h"
#include "raytrace/look/QelTracedObjects.h"
#include "scene/frame/QelPixelViews.h"

namespace {

float4& PixelOf(const ZYN::IFramebuffer& plane, int x, int y) {
    return static_cast<float4*>(plane.getPixels())[y * plane.getWidth() + x];
}

class MixColors : public testing::Test {
protected:
    MixColors() {
        for (auto& plane : planes) {
            plane = QelMade(context->createFramebuffer());
            plane->setSizeAndFormat(kWidth, kHeight, ZYN::LAYOUT_RGBA, ZYN::FLOAT);
        }
    }

    static constexpr int kWidth = 24, kHeight = 16;
    const ZYN::Ref<ZYN::IContext> context = QelCreateTracerContext();
    QelColorPlanes planes;
};

} // namespace

TEST_F(MixColors, GuessesRedAndBlueFromPixelsThatShowTheSameViews) {
    const ZYN::IRect2D tile = {5, 3, 14, 9}; // the others may still be those of an older picture
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x)
            PixelOf(*planes[1], x, y) =
                float4(tile.contains(x, y) ? float(QelGetViewOfColor(x, y, 1)) : 100);
    QelGuessRedAndBlue(planes, tile);
    for (int y = tile.mnY; y < tile.bottom(); ++y)
        for (int x = tile.mnX; x < tile.right(); ++x) {
            ASSERT_EQ(PixelOf(*planes[0], x, y).x, QelGetViewOfColor(x, y, 0)) << x << ", " << y;
            ASSERT_EQ(PixelOf(*planes[2], x, y).x, QelGetViewOfColor(x, y, 2)) << x << ", " << y;
        }
}

TEST_F(MixColors, GivesThePixelAnOpacityForAllOfThem) {
    const struct {
        const char* what;
        float4 red, green, blue, mixed;
    } cases[] = {
        {"a shadow", {0, 0, 0, 0.4f}, {0, 0, 0, 0.4f}, {0, 0, 0, 0.4f}, {0, 0, 0, 0.4f}},
        {"its border", {0, 0, 0, 0.1f}, {0, 0, 0, 0.2f}, {0, 0, 0, 0.6f}, {0, 0, 0, 0.3f}},
        {"white", {1, 1, 1, 1}, {1, 1, 1, 1}, {1, 1, 1, 1}, {1, 1, 1, 1}},
        {"a highlight", {2, 2, 2, 1}, {1.5f, 2, 2, 1}, {2, 2, 1, 1}, {2, 2, 1, 1}},
        {"seen by one view", {1, 1, 1, 1}, {0, 0, 0, 0}, {0, 0, 0, 0}, {1, 0, 0, 0.75f}},
        {"nothing", {0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}},
    };
    const auto picture = QelMade(context->createFramebuffer());
    picture->setSizeAndFormat(2, 2, ZYN::LAYOUT_RGBA, ZYN::FLOAT);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        PixelOf(*planes[0], kWidth - 1, 4) = c.red;
        PixelOf(*planes[1], kWidth - 1, 4) = c.green;
        PixelOf(*planes[2], kWidth - 1, 4) = c.blue;
        QelMixColors(planes, {kWidth - 1, 4, 2, 2}, picture.get());
        for (int channel = 0; channel < 4; ++channel) {
            EXPECT_FLOAT_EQ(PixelOf(*picture, 0, 0)[channel], c.mixed[channel]);
            EXPECT_EQ(PixelOf(*picture, 1, 0)[channel], 0) << "beside the planes";
        }
    }
}
