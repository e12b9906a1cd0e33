#include "platform/motion/QelMotionFlow.h"

#include <algorithm>
#include <future>
#include <opencv2/imgproc.hpp>
#include <opencv2/video/tracking.hpp>

#include "platform/motion/QelFlowDifference.h"
#include "platform/motion/QelLoneThings.h"

namespace {

constexpr int kSmallestSide = 12;

cv::Mat View(const QelMotionImage& image) {
    return cv::Mat(image.height, image.width, image.bitsPerChannel == 32 ? CV_32FC4 : CV_8UC4,
                   const_cast<void*>(image.pixels), image.rowBytes);
}

// Brightness as bytes: the estimate compares neighbourhoods, not colours.
cv::Mat Brightness(const cv::Mat& image, const QelMotionSettings& settings) {
    const float* w = settings.channelWeights;
    const float scale = image.depth() == CV_32F ? 255.0f : 1.0f;
    const cv::Matx14f weights(w[0] * scale, w[1] * scale, w[2] * scale, 0);
    cv::Mat grey, bytes;
    cv::transform(image, grey, weights);
    grey.convertTo(bytes, CV_8U);
    return bytes;
}

// How badly a flow explains the first picture: the difference from the pixels that it leads to, in
// the mean of a neighbourhood.
cv::Mat ErrorOf(const cv::Mat& flow, const cv::Mat& from, const cv::Mat& to) {
    constexpr int kNeighbourhood = 15;
    cv::Mat error;
    QelFlowDifference(flow, from, to).convertTo(error, CV_32F);
    cv::blur(error, error, {kNeighbourhood, kNeighbourhood});
    return error;
}

// A search over patches follows far motions and lone things, but among stripes it takes one for
// another. The fit of polynomials stays near: it counts where it moves less and explains as much.
cv::Mat Flow(const cv::Mat& from, const cv::Mat& to, const QelMotionSettings& settings) {
    constexpr float kPixels = 1.5f, kShare = 0.15f; // that hardly matter
    cv::Mat searched, fitted;
    cv::DISOpticalFlow::create(cv::DISOpticalFlow::PRESET_MEDIUM)->calc(from, to, searched);
    cv::calcOpticalFlowFarneback(from, to, fitted, 0.5, settings.pyramidLevels, settings.window, 5,
                                 7, 1.5, 0);
    const cv::Mat searchError = ErrorOf(searched, from, to), fitError = ErrorOf(fitted, from, to);
    const cv::Mat stillError = ErrorOf(cv::Mat::zeros(from.size(), CV_32FC2), from, to);
    for (int y = 0; y < searched.rows; ++y)
        for (int x = 0; x < searched.cols; ++x) {
            cv::Vec2f& flow = searched.at<cv::Vec2f>(y, x);
            const cv::Vec2f& other = fitted.at<cv::Vec2f>(y, x);
            if (fitError.at<float>(y, x) <
                    searchError.at<float>(y, x) + kShare * stillError.at<float>(y, x) &&
                cv::norm(other) + kPixels < cv::norm(flow))
                flow = other;
        }
    return searched;
}

} // namespace

struct QelMotionFlow::Pair {
    cv::Mat left, right;
    cv::Mat leftGround, rightGround; // without the lone things
    cv::Mat toRight, toLeft;         // where each pixel of those goes; empty: not estimated
    std::vector<QelLoneThing> things;

    void Estimate(const QelMotionSettings& settings) {
        const cv::Mat from = Brightness(leftGround, settings);
        const cv::Mat to = Brightness(rightGround, settings);
        auto back = std::async(std::launch::async, [&] { return Flow(to, from, settings); });
        toRight = Flow(from, to, settings);
        toLeft = back.get();
        if (!things.empty()) return;
        things = QelTakeLoneThings(from, to, toRight, toLeft, &leftGround, &rightGround);
        if (!things.empty()) Estimate(settings); // they have led the pixels around them astray
    }

    // The picture as seen at `time`. Each pixel moves by a blend of both estimates, in which the
    // nearer picture counts more.
    cv::Mat Warped(const cv::Mat& image, float toRightShare, float toLeftShare) const {
        cv::Mat places(image.size(), CV_32FC2), warped;
        for (int y = 0; y < places.rows; ++y) {
            cv::Vec2f* row = places.ptr<cv::Vec2f>(y);
            const cv::Vec2f* right = toRight.ptr<cv::Vec2f>(y);
            const cv::Vec2f* left = toLeft.ptr<cv::Vec2f>(y);
            for (int x = 0; x < places.cols; ++x)
                row[x] =
                    cv::Vec2f(float(x), float(y)) + right[x] * toRightShare + left[x] * toLeftShare;
        }
        cv::remap(image, warped, places, cv::noArray(), cv::INTER_LINEAR, cv::BORDER_REPLICATE);
        return warped;
    }
};

QelMotionFlow::QelMotionFlow(const QelMotionImage& left, const QelMotionImage& right,
                             const QelMotionSettings& settings) {
    auto pair = std::make_unique<Pair>();
    pair->left = View(left).clone();
    pair->right = View(right).clone();
    if (std::min(left.width, left.height) >= kSmallestSide) {
        pair->leftGround = pair->left.clone();
        pair->rightGround = pair->right.clone();
        pair->Estimate(settings);
    }
    fPair = std::move(pair);
}

QelMotionFlow::~QelMotionFlow() = default;

void QelMotionFlow::Interpolate(float time, void* pixels, size_t rowBytes) const {
    const Pair& pair = *fPair;
    cv::Mat out(pair.left.size(), pair.left.type(), pixels, rowBytes);
    const float t = std::clamp(time, 0.0f, 1.0f), rest = 1 - t;
    if (t == 0 || t == 1) return (t == 0 ? pair.left : pair.right).copyTo(out);
    if (pair.toRight.empty()) return cv::addWeighted(pair.left, rest, pair.right, t, 0, out);
    cv::addWeighted(pair.Warped(pair.leftGround, -rest * t, t * t), rest,
                    pair.Warped(pair.rightGround, rest * rest, -rest * t), t, 0, out);
    QelAddLoneThings(pair.things, t, &out);
}
