/*
 * Makes pictures between two given ones with QelMotionFlow and compares them with the truth. The
 * scenes are formulas of place and time, so the same function draws the start, the end and the
 * moment between. Likeness is measured in decibels, and each test sets its own bar. Further tests
 * cover masks that part the foreground from the rest, values that aren't finite, small sizes and
 * the exact ends.
 */
#include "platform/motion/QelMotionFlow.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace {

// Soft spots of all sizes that move to the right, the lower ones further.
template <typename Channel>
std::vector<Channel> Scene(int width, int height, float time, float white) {
    std::vector<Channel> pixels;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            // By time 1 the top row has moved 4 pixels, the row at half height 8 and the last one
            // almost 12.
            const float u = float(x) - time * (4 + 8 * float(y) / float(height)), v = float(y);
            for (int c = 0; c < 3; ++c) {
                // The waves add up to 0.45 at most, so values stay within 0.05 and 0.95. With a
                // white of 255 that is 12 to 242, and no channel overflows.
                const float value = 0.5f +
                                    0.2f * std::sin(u * 0.21f + float(c)) * std::cos(v * 0.17f) +
                                    0.15f * std::sin(u * 0.06f + v * 0.09f) +
                                    0.1f * std::cos(u * 0.43f - v * 0.31f);
                pixels.push_back(Channel(value * white));
            }
            pixels.push_back(Channel(white));
        }
    return pixels;
}

template <typename Channel>
double DecibelsBetween(const std::vector<Channel>& a, const std::vector<Channel>& b, double white) {
    // The mean is taken over all channels, alpha included. An even error of 2.55 at a white of 255
    // gives 10 * log10(100 * 100) = 40 decibels. The tiny addend keeps equal pictures from
    // dividing by zero. Both vectors must have the same length.
    double squares = 0;
    for (size_t i = 0; i < a.size(); ++i)
        squares += (double(a[i]) - double(b[i])) * (double(a[i]) - double(b[i]));
    return 10 * std::log10(white * white / (squares / double(a.size()) + 1e-12));
}

template <typename Channel>
std::vector<Channel> Between(int width, int height, float time, float white) {
    // The pictures are taken at times 0 and 1, so the result for a time can be compared with Scene
    // at that same time.
    const auto left = Scene<Channel>(width, height, 0, white);
    const auto right = Scene<Channel>(width, height, 1, white);
    const size_t rowBytes = size_t(width) * 4 * sizeof(Channel);
    const int bits = 8 * int(sizeof(Channel));
    std::vector<Channel> out(left.size());
    QelMotionFlow({width, height, bits, left.data(), rowBytes},
                  {width, height, bits, right.data(), rowBytes})
        .Interpolate(time, out.data(), rowBytes);
    return out;
}

TEST(MotionFlow, MovesPixelsHalfWay) {
    for (const float time : {0.25f, 0.5f, 0.75f}) {
        // 34 decibels allow a root mean square error of about 5 levels in 255.
        EXPECT_GT(DecibelsBetween(Between<uint8_t>(200, 150, time, 255),
                                  Scene<uint8_t>(200, 150, time, 255), 255),
                  34)
            << "at " << time;
        EXPECT_GT(
            DecibelsBetween(Between<float>(200, 150, time, 1), Scene<float>(200, 150, time, 1), 1),
            34);
    }
}

// A host's background may hold little to go by, and things near the camera move far.
TEST(MotionFlow, FollowsWhatIsHardToFollow) {
    constexpr int kWidth = 192, kHeight = 128;
    const struct {
        const char* name;
        float (*lightAt)(float x, float y, float time);
    } scenes[] = {
        {"a lone bar before a horizon",
         [](float x, float y, float time) {
             // The bar's centre goes from x = 42 to 27. Apart from it there is only the step at
             // row 64, which looks the same wherever it is shifted sideways.
             const float across = (x - 42 + 15 * time) / 6.8f;
             return 0.8f * std::exp(-across * across) + (y < 64 ? 0.2f : 0.0f);
         }},
        {"stripes",
         [](float x, float y, float time) {
             // The stripes repeat about every 16 pixels, so by themselves a step of 5 to the right
             // looks much like one of 11 to the left. Only the faint, slower wave tells the two
             // apart.
             const float u = x - 5 * time;
             return 0.5f + 0.35f * std::sin(u * 0.39f) +
                    0.1f * std::sin(u * 0.07f) * std::cos(y * 0.11f);
         }},
    };
    for (const auto& scene : scenes) {
        const auto draw = [&](float time) {
            std::vector<uint8_t> pixels;
            for (int i = 0; i < kWidth * kHeight; ++i) {
                const float light = scene.lightAt(float(i % kWidth), float(i / kWidth), time);
                pixels.insert(pixels.end(), 4, uint8_t(255 * light));
            }
            return pixels;
        };
        const std::vector<uint8_t> left = draw(0), right = draw(1);
        std::vector<uint8_t> middle(left.size());
        QelMotionFlow({kWidth, kHeight, 8, left.data(), kWidth * 4},
                      {kWidth, kHeight, 8, right.data(), kWidth * 4})
            .Interpolate(0.5f, middle.data(), kWidth * 4);
        EXPECT_GT(DecibelsBetween(middle, draw(0.5f), 255), 30) << scene.name;
    }
}

constexpr int kSide = 160;
using Shade = float (*)(float x, float y, float time); // 0 to 1

std::vector<uint8_t> Draw(Shade shadeAt, float time) {
    std::vector<uint8_t> pixels;
    // All four channels get the same value, so a shade can serve as a picture or as a mask.
    for (int i = 0; i < kSide * kSide; ++i)
        pixels.insert(pixels.end(), 4,
                      uint8_t(255 * shadeAt(float(i % kSide), float(i / kSide), time)));
    return pixels;
}
QelMotionImage View(const std::vector<uint8_t>& pixels) {
    return {kSide, kSide, 8, pixels.data(), kSide * 4};
}

float Wall(float x, float y) {
    // Stays within 0.37 and 0.63, well above the dark bars and below the disc that are drawn over
    // it.
    return 0.5f + 0.08f * std::sin(x * 0.31f) * std::cos(y * 0.27f) +
           0.05f * std::sin(x * 0.83f + y * 0.59f);
}

// Each pixel is a mix of what both pictures show somewhere, so a dark thing can't leave light
// specks.
TEST(MotionFlow, LeavesNoSpecksOnAStillWall) {
    const auto barsAt = [](float x, float y, float time) {
        // Bars 3 pixels wide stand 23 apart and go 14 to the left, which looks like 9 to the
        // right. The wall doesn't depend on time, so it is covered and uncovered in place.
        return std::fmod(x + 14 * time, 23.0f) < 3 ? 0.05f : Wall(x, y);
    };
    const std::vector<uint8_t> left = Draw(barsAt, 0), right = Draw(barsAt, 1);
    const int brightest = std::max(*std::max_element(left.begin(), left.end()),
                                   *std::max_element(right.begin(), right.end()));
    std::vector<uint8_t> made(left.size());
    const QelMotionFlow flow(View(left), View(right));
    for (const float time : {0.25f, 0.5f, 0.75f}) {
        flow.Interpolate(time, made.data(), kSide * 4);
        // One level is left for rounding.
        EXPECT_LE(*std::max_element(made.begin(), made.end()), brightest + 1) << time;
    }
}

// A plain disc goes far to the right, and the wall behind it a little to the left.
TEST(MotionFlow, KeepsForegroundAndRestApart) {
    // The cover is 1 up to 24 pixels from the centre and falls to 0 at 25. The centre goes from x
    // = 60 to 90. Being static, this can be used in sceneAt without a capture, which lets sceneAt
    // convert to a Shade.
    static constexpr auto coverAt = [](float x, float y, float time) {
        return std::clamp(25 - std::hypot(x - 60 - 30 * time, y - 80), 0.0f, 1.0f);
    };
    const auto sceneAt = [](float x, float y, float time) {
        const float cover = coverAt(x, y, time);
        return 0.85f * cover + Wall(x + 4 * time, y) * (1 - cover);
    };
    const std::vector<uint8_t> left = Draw(sceneAt, 0), right = Draw(sceneAt, 1);
    const std::vector<uint8_t> leftMask = Draw(coverAt, 0), rightMask = Draw(coverAt, 1);
    const std::vector<uint8_t> truth = Draw(sceneAt, 0.5f);
    const auto decibels = [&](const QelMotionFlow& flow) {
        std::vector<uint8_t> made(left.size());
        flow.Interpolate(0.5f, made.data(), kSide * 4);
        return DecibelsBetween(made, truth, 255);
    };
    // The measure without masks comes first, as the bar for the masks depends on it. Six decibels
    // more mean about a quarter of the squared error: from 33 the masks must reach 39, while from
    // 28 the fixed bar of 36 counts.
    const double together = decibels({View(left), View(right)});
    EXPECT_GT(decibels({View(left), View(right), {View(leftMask), View(rightMask)}}),
              std::max(together + 6, 36.0));
}

// A mask may be as grey everywhere: no layer has a pixel of its own then.
TEST(MotionFlow, StaysAsBrightUnderGreyMasks) {
    constexpr int kWidth = 64, kHeight = 48;
    constexpr size_t kRowBytes = size_t(kWidth) * 4;
    const auto picture = Scene<uint8_t>(kWidth, kHeight, 0, 255);
    // Values next to both ends and on either side of the middle.
    for (const int grey : {1, 127, 128, 254}) {
        std::vector<uint8_t> mask(picture.size(), uint8_t(grey));
        std::fill_n(mask.begin(), 4, uint8_t(0)); // but for one pixel
        const auto view = [&](const std::vector<uint8_t>& pixels) {
            return QelMotionImage{kWidth, kHeight, 8, pixels.data(), kRowBytes};
        };
        std::vector<uint8_t> between(picture.size());
        // Both pictures are the same, so whatever the time, the result should be that picture
        // again. Layers whose weights don't add up to the whole would show as a change in
        // brightness.
        QelMotionFlow(view(picture), view(picture), {view(mask), view(mask)}, {})
            .Interpolate(0.5f, between.data(), kRowBytes);
        EXPECT_GT(DecibelsBetween(between, picture, 255), 40) << grey;
    }
}

TEST(MotionFlow, KeepsSpoiltPixelsToThemselves) {
    constexpr float kNone = std::numeric_limits<float>::quiet_NaN();
    constexpr int kWidth = 64, kHeight = 48;
    constexpr size_t kRowBytes = kWidth * 4 * sizeof(float);
    const auto view = [](const std::vector<float>& pixels) {
        return QelMotionImage{kWidth, kHeight, 32, pixels.data(), kRowBytes};
    };
    std::vector<float> picture = Scene<float>(kWidth, kHeight, 0, 1), mask;
    // The left 32 columns are foreground, the others the rest.
    for (int i = 0; i < kWidth * kHeight; ++i)
        mask.insert(mask.end(), 4, i % kWidth < 32 ? 1.0f : 0.0f);
    // The vectors are captured by reference, so the second call sees the spoilt values.
    const auto mix = [&] {
        std::vector<float> mixed(picture.size());
        QelMotionFlow(view(picture), view(picture), {view(mask), view(mask)})
            .Interpolate(0.5f, mixed.data(), kRowBytes);
        return mixed;
    };
    // Must be made before the pixels are spoilt, since it is the measure for the second result.
    const std::vector<float> whole = mix();
    picture[4 * (10 * kWidth + 10)] = kNone; // in the foreground
    // Column 50 lies beyond the mask's edge at 32, so each layer gets one bad pixel. As everywhere
    // here, only the first of the pixel's four channels is changed.
    picture[4 * (10 * kWidth + 50)] = std::numeric_limits<float>::infinity();
    mask[4 * (40 * kWidth + 10)] = kNone;
    const std::vector<float> spoilt = mix();
    EXPECT_TRUE(std::ranges::all_of(spoilt, [](float value) { return std::isfinite(value); }));
    EXPECT_GT(DecibelsBetween(spoilt, whole, 1), 30);
}

TEST(MotionFlow, TakesAnySize) {
    // The sizes lie close around 12 and 32 and include a single column. The bar is low because the
    // lower rows move by almost 12 pixels, which is as much as the smaller pictures measure.
    for (const int side : {1, 11, 12, 13, 17, 31, 33, 200})
        for (const int other : {12, 64}) {
            const auto made = Between<uint8_t>(side, other, 0.5f, 255);
            EXPECT_GT(DecibelsBetween(made, Scene<uint8_t>(side, other, 0.5f, 255), 255), 10)
                << side << " x " << other;
        }
}

TEST(MotionFlow, EndsWithThePicturesThemselves) {
    // The ends must match to the last bit, not just closely.
    EXPECT_EQ(Between<uint8_t>(64, 48, 0, 255), Scene<uint8_t>(64, 48, 0, 255));
    EXPECT_EQ(Between<uint8_t>(64, 48, 1, 255), Scene<uint8_t>(64, 48, 1, 255));
}

TEST(MotionFlow, FadesWhatIsTooSmall) {
    // At 7 x 3 pixels no motion is followed, so halfway each value is the plain mean of both
    // pictures.
    const auto left = Scene<float>(7, 3, 0, 1), right = Scene<float>(7, 3, 1, 1);
    const auto middle = Between<float>(7, 3, 0.5f, 1);
    for (size_t i = 0; i < middle.size(); ++i)
        EXPECT_NEAR(middle[i], (left[i] + right[i]) / 2, 1e-6f);
}

} // namespace
