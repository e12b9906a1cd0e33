/*
 * Checks the values that change over time, the host that looks them up by name, the conversion
 * between planes and pictures, and the motion solver built on these. The first tests use small
 * numbers that can be worked out by hand. The last one lets the solver make the picture half way
 * between two scenes and compares it with the scene drawn there directly.
 */
#include "stereo/QelMotionSolver.h"

#include <algorithm>
#include <cmath>

#include "stereo/QelPicturePlanes.h"

namespace {

TEST(MotionValue, ChangesBetweenTwoTimes) {
    const QelMotionValue number(0.0, 0.0, 1.0, 10.0), count(0.0, 1, 1.0, 3),
        isOn(0.0, true, 1.0, false);
    // Numbers follow the line through both points and go on beyond it: 10 per unit of time gives
    // 20 at time 2.
    EXPECT_EQ(number.At<double>(0.5), 5);
    EXPECT_EQ(number.At<double>(2), 20);
    // Whole numbers move in steps of a full interval: at 0.99 the value is still 1, not the 2 that
    // cutting off 2.98 would give. Far out it stops at the largest int instead of overflowing.
    const std::pair<double, int> counts[] = {{0.99, 1}, {1, 3}, {2, 5}, {1e300, INT32_MAX}};
    for (const auto& [time, expected] : counts)
        EXPECT_EQ(count.At<int>(time), expected) << time;
    EXPECT_TRUE(isOn.At<bool>(0));
    // A flag has its first value only up to the first time and changes right after it.
    EXPECT_FALSE(isOn.At<bool>(0.01));
    EXPECT_EQ(QelMotionValue(0.0, QelMotionColor{0, 1, 2}, 2.0, QelMotionColor{1, 1, 0})
                  .At<QelMotionColor>(1),
              (QelMotionColor{0.5f, 1, 1}));
}

TEST(MotionValue, MayHaveSingleTimesOnly) {
    const QelMotionValue keyframes({{1, 4}, {2, 8}}), sudden(1.0, 2, 1.0, 7);
    EXPECT_EQ(keyframes.At<double>(2), 8);
    // A list of single times is not interpolated: between two of them the answer is zero, not 6.
    EXPECT_EQ(keyframes.At<double>(1.5), 0);
    // Both times are equal, so there is no interval to divide by; the second value holds from that
    // time on.
    EXPECT_EQ(sudden.At<int>(0.5), 2);
    EXPECT_EQ(sudden.At<int>(1), 7);
    EXPECT_EQ(sudden.At<double>(1), 0) << "of another type";
}

QelSharedPicture Grey(int width, int height, uint8_t shade) {
    const std::vector<uint8_t> mask(size_t(width * height), shade);
    return QelMakeMaskPicture(width, height, mask.data(), size_t(width));
}

TEST(MotionHost, AnswersByName) {
    const QelMotionClip views = {Grey(64, 48, 10), Grey(64, 48, 20)};
    QelMotionHost host = QelMakeStereoHost(views, {Grey(64, 48, 0), nullptr});
    EXPECT_TRUE(host.HasSetting("timingFrame"));
    // Names are compared with regard to case.
    EXPECT_FALSE(host.HasSetting("TimingFrame"));
    EXPECT_EQ(host.Get<int>("timing", 0), 1);
    EXPECT_FALSE(host.Get<bool>("useMask", 0)) << "one mask is none";
    EXPECT_FALSE(host.GetClip("ForegroundMask").IsValid());
    host.Change("timingFrame", 0.25);
    // A changed setting no longer depends on time, so any time gives the same answer.
    EXPECT_EQ(host.Get<double>("timingFrame", 7), 0.25);
    EXPECT_NEAR(host.Sum<double>("timingSpeed", 0, 3), 0.3, 1e-12);
    EXPECT_EQ(host.Sum<double>("timingSpeed", 3, 3), 0);
    host.Define("path", QelMotionValue(0.0, QelMotionPoint{0, 1}, 1.0, QelMotionPoint{2, 1}));
    // The sum takes the times 0, 1 and 2 and leaves out the end: x gives 0 + 2 + 4 = 6, where an
    // integral would give 9. An empty range gives 0, as above.
    EXPECT_EQ(host.Sum<QelMotionPoint>("path", 0, 3), (QelMotionPoint{6, 3}));
    host.Define("growing", QelMotionValue(0.0, 1.0, 2.0, 7.0));
    // The slope is (7 - 1) / 2 = 3, even at a time after the last one.
    EXPECT_EQ(host.Slope("growing", 5), 3);

    const QelMotionClip& source = host.GetClip("Source");
    EXPECT_EQ(source.At(0), views.left);
    // The source has just two pictures: the left one at time 0 and the right one at any time
    // shortly after.
    EXPECT_EQ(source.At(0.0001), views.right);
    EXPECT_EQ(source.Bounds().right, 64);
    EXPECT_EQ(source.Bounds().bottom, 48);
}

TEST(MotionHost, TellsTheEstimateItsSettings) {
    QelMotionHost host = QelMakeStereoHost({}, {});
    const QelMotionSettings usual = QelReadMotionSettings(host);
    EXPECT_EQ(usual.channelWeights[1], 0.5866f);
    host.Change("redWeight", 0.5);
    host.Change("greenWeight", 0.25);
    host.Change("blueWeight", 0.125);
    host.Change("smoothingIterations", 9);
    const QelMotionSettings settings = QelReadMotionSettings(host);
    // The parentheses make this a vector of three floats; braces would make one of two pointers.
    // The weights are powers of two, which floats hold exactly, so == will do.
    EXPECT_EQ(std::vector(settings.channelWeights, settings.channelWeights + 3),
              (std::vector{0.5f, 0.25f, 0.125f}));
    EXPECT_EQ(settings.smoothingIterations, 9);
}

TEST(PicturePlanes, AreJoinedAndSplit) {
    uint8_t block[3 * 2 * 5]; // 4 x 2 pixels, with a spare byte in each row
    for (size_t i = 0; i < sizeof block; ++i)
        block[i] = uint8_t(i);
    const QelPlanes planes = QelPlanes::Stacked(4, 2, block, 5);
    const QelSharedPicture picture = QelJoinPlanes(planes);
    const std::vector<uint8_t> last(picture->pixels.end() - 4, picture->pixels.end());
    // The last pixel has offset 5 + 3 = 8 in its plane, and each plane takes 10 bytes, hence 8, 18
    // and 28. Without an alpha plane the picture is opaque.
    EXPECT_EQ(last, (std::vector<uint8_t>{8, 18, 28, 255}));

    uint8_t copy[sizeof block] = {}, alpha[8] = {};
    QelPlanes four = QelPlanes::Stacked(4, 2, copy, 5);
    four.alpha = {alpha, 4};
    QelSplitIntoPlanes(*picture, four);
    EXPECT_EQ(copy[28], 28);
    EXPECT_EQ(copy[29], 0) << "a spare byte";
    EXPECT_EQ(alpha[7], 255);
}

TEST(PicturePlanes, MayHaveSpareBytesBehindRows) {
    // Each row has one pixel of four bytes and two spare ones, so the second row starts at byte 6.
    const uint8_t rows[] = {1, 2, 3, 4, 99, 99, 5, 6, 7, 8, 99, 99};
    const QelSharedPicture picture = QelCopyFromRows(1, 2, 8, rows, 6);
    EXPECT_EQ(picture->pixels, (std::vector<uint8_t>{1, 2, 3, 4, 5, 6, 7, 8}));
    uint8_t back[12] = {};
    QelCopyToRows(*picture, back, 6);
    EXPECT_EQ(back[6], 5);
    EXPECT_EQ(back[4], 0);

    const float mask[] = {0.25f, 9, 0.5f, 9};
    // The row length of a mask counts elements, here two floats, while QelCopyToRows below counts
    // bytes, 16 for four floats.
    const QelSharedPicture grey = QelMakeMaskPicture(1, 2, mask, 2);
    float pixels[8];
    QelCopyToRows(*grey, pixels, 16);
    EXPECT_EQ(std::vector<float>(pixels, pixels + 8),
              (std::vector<float>{0.25f, 0.25f, 0.25f, 1, 0.5f, 0.5f, 0.5f, 1}));
    // The cast selects the overload for bytes, as a bare nullptr would fit more than one pointer
    // type.
    EXPECT_EQ(QelMakeMaskPicture(1, 2, static_cast<const uint8_t*>(nullptr), 1), nullptr);
}

// A square goes 20 pixels to the right, over a wall that stands still.
class SquareBeforeWall : public testing::Test {
protected:
    static constexpr int kSide = 96;
    using Plane = std::vector<uint8_t>;

    static bool IsSquare(int x, int y, int shift) {
        return x >= 20 + shift && x < 48 + shift && y >= 30 && y < 60;
    }
    static Plane Scene(int shift) {
        Plane plane;
        for (int i = 0; i < kSide * kSide; ++i) {
            const int x = i % kSide, y = i / kSide;
            // The wall stays between 80 and 140, well below the square's 230, and does not depend
            // on the shift.
            const double wall = 110 + 30 * std::sin(x * 0.5) * std::cos(y * 0.4);
            plane.push_back(IsSquare(x, y, shift) ? 230 : uint8_t(wall));
        }
        return plane;
    }
    static Plane Mask(int shift) {
        Plane plane;
        for (int i = 0; i < kSide * kSide; ++i)
            plane.push_back(IsSquare(i % kSide, i / kSide, shift) ? 255 : 0);
        return plane;
    }
    static QelSharedPicture Join(Plane plane) {
        // The planes only point into the parameter, which lives until the joined picture is
        // returned.
        return QelJoinPlanes(QelPlanes::Grey(kSide, kSide, plane.data(), kSide));
    }
    // The mean difference from the scene half way, in the green plane.
    static double ErrorHalfWay(QelMotionSolver solver) {
        Plane made(3 * kSide * kSide);
        const QelPlanes planes = QelPlanes::Stacked(kSide, kSide, made.data(), kSide);
        QelSplitIntoPlanes(*solver.Interpolate(0.5), planes);
        // Half of the way of 20 pixels is 10. A plane's rows have no spare bytes here, so one
        // index serves both pictures.
        const Plane truth = Scene(10);
        double sum = 0;
        for (size_t i = 0; i < truth.size(); ++i)
            sum += std::abs(planes.green.pixels[i] - truth[i]);
        return sum / double(truth.size());
    }
};

TEST_F(SquareBeforeWall, MovesAloneWhenItHasMasks) {
    const QelMotionClip views = {Join(Scene(0)), Join(Scene(20))};
    const double together = ErrorHalfWay(QelMotionSolver(views));
    // With masks the error must be less than half as large and also below one grey level.
    EXPECT_LT(ErrorHalfWay(QelMotionSolver(views, {Join(Mask(0)), Join(Mask(20))})),
              std::min(together / 2, 1.0));
    // Masks that do not fit the views are ignored, so the result has to be exactly the one without
    // masks.
    EXPECT_EQ(ErrorHalfWay(QelMotionSolver(views, {Grey(8, 8, 0), Grey(8, 8, 0)})), together)
        << "masks of another size";
}

} // namespace
