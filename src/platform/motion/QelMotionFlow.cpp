#include "platform/motion/QelMotionFlow.h"

#include <algorithm>
#include <optional>

#include "platform/motion/QelMotionLayers.h"

namespace {

constexpr int kSmallestSide = 16; // below it the search over patches crashes

cv::Mat View(const QelMotionImage& image) {
    return cv::Mat(image.height, image.width, image.bitsPerChannel == 32 ? CV_32FC4 : CV_8UC4,
                   const_cast<void*>(image.pixels), image.rowBytes);
}

cv::Mat ReadMask(const QelMotionImage& image) {
    cv::Mat mask;
    cv::extractChannel(View(image), mask, 0);
    mask.convertTo(mask, CV_32F, image.bitsPerChannel == 32 ? 1 : 1.0 / 255);
    cv::patchNaNs(mask, 0); // it counts as the rest
    return cv::min(cv::max(mask, 0), 1);
}

bool IsTooSmall(const QelMotionImage& image) {
    return std::min(image.width, image.height) < kSmallestSide;
}

} // namespace

struct QelMotionFlow::Pair {
    cv::Mat left, right;
    // Neither for a pair that is too small.
    std::optional<QelPixelMotion> motion;
    std::optional<QelMotionLayers> layers; // when there are masks
};

QelMotionFlow::QelMotionFlow(const QelMotionImage& left, const QelMotionImage& right,
                             const QelMotionSettings& settings) {
    auto pair = std::make_unique<Pair>(View(left).clone(), View(right).clone());
    if (!IsTooSmall(left))
        pair->motion = QelPixelMotion::Estimate(QelBrightness(pair->left, settings),
                                                QelBrightness(pair->right, settings), settings);
    fPair = std::move(pair);
}

QelMotionFlow::QelMotionFlow(const QelMotionImage& left, const QelMotionImage& right,
                             const QelMotionMasks& masks, const QelMotionSettings& settings) {
    auto pair = std::make_unique<Pair>(View(left).clone(), View(right).clone());
    if (!IsTooSmall(left))
        pair->layers.emplace(pair->left, pair->right, ReadMask(masks.left), ReadMask(masks.right),
                             settings);
    fPair = std::move(pair);
}

QelMotionFlow::~QelMotionFlow() = default;

void QelMotionFlow::Interpolate(float time, void* pixels, size_t rowBytes) const {
    const Pair& pair = *fPair;
    cv::Mat out(pair.left.size(), pair.left.type(), pixels, rowBytes);
    const float t = std::clamp(time, 0.0f, 1.0f);
    if (t == 0 || t == 1)
        (t == 0 ? pair.left : pair.right).copyTo(out);
    else if (pair.layers)
        pair.layers->Mix(t).convertTo(out, out.type());
    else if (pair.motion)
        pair.motion->Mix(pair.left, pair.right, t, &out);
    else
        cv::addWeighted(pair.left, 1 - t, pair.right, t, 0, out);
}
