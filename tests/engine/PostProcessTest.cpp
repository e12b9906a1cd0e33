#include <gtest/gtest.h>

#include <array>

#include "engine/pixels/QelPostProcess.h"
#include "records/engine/QelPostProcessing.h"

namespace {

using Pixel = std::array<uint8_t, 4>;

TEST(PostProcess, MakesStraightAlphaOfWhatOpenGLLeft) {
    constexpr uint32_t kInvert = kQelPostProcessInvertAlpha, kDivide = kQelPostProcessDivideByAlpha;
    const struct {
        Pixel before;
        uint32_t flags;
        Pixel after;
    } cases[] = {
        {{10, 20, 30, 0}, kInvert | kDivide, {10, 20, 30, 255}},
        {{100, 50, 25, 128}, kDivide, {199, 99, 49, 128}},
        {{100, 50, 25, 127}, kInvert | kDivide, {199, 99, 49, 128}},
        {{200, 50, 25, 100}, kDivide, {255, 63, 31, 200}}, // it shines more than it covers
        {{10, 20, 30, 0}, kDivide, {10, 20, 30, 0}},
        {{10, 20, 30, 7}, 0, {10, 20, 30, 7}},
    };
    for (const auto& [before, flags, after] : cases) {
        Pixel pixel = before;
        QelPostProcessPixel(pixel.data(), flags);
        EXPECT_EQ(pixel, after);

        constexpr int kWidth = 3, kRows = 4, kRowPixels = 5;
        std::array<Pixel, kRowPixels * kRows> buffer;
        buffer.fill(before);
        QelPostProcessReadBackBuffer(kWidth, kRows, kRowPixels * 4, buffer[0].data(), flags);
        for (int i = 0; i < kRowPixels * kRows; i++)
            EXPECT_EQ(buffer[i], i % kRowPixels < kWidth ? after : before) << i;
    }
    QelPostProcessReadBackBuffer(1, 1, 4, nullptr, kInvert);
}

} // namespace
