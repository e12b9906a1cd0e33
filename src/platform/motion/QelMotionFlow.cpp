#include "platform/motion/QelMotionFlow.h"

#include <algorithm>
#include <opencv2/imgproc.hpp>
#include <opencv2/video/tracking.hpp>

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

cv::Mat Flow(const cv::Mat& from, const cv::Mat& to, const QelMotionSettings& settings) {
    cv::Mat flow;
    cv::calcOpticalFlowFarneback(from, to, flow, 0.5, settings.pyramidLevels, settings.window, 5, 7,
                                 1.5, 0);
    return flow;
}

} // namespace

struct QelMotionFlow::Pair {
    cv::Mat left, right;
    cv::Mat toRight, toLeft; // where each pixel goes; empty: not estimated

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
        const cv::Mat from = Brightness(pair->left, settings);
        const cv::Mat to = Brightness(pair->right, settings);
        pair->toRight = Flow(from, to, settings);
        pair->toLeft = Flow(to, from, settings);
    }
    fPair = std::move(pair);
}

QelMotionFlow::~QelMotionFlow() = default;

void QelMotionFlow::Interpolate(float time, void* pixels, size_t rowBytes) const {
    const Pair& pair = *fPair;
    cv::Mat out(pair.left.size(), pair.left.type(), pixels, rowBytes);
    const float t = std::clamp(time, 0.0f, 1.0f), rest = 1 - t;
    if (t == 0 || t == 1)
        (t == 0 ? pair.left : pair.right).copyTo(out);
    else if (pair.toRight.empty())
        cv::addWeighted(pair.left, rest, pair.right, t, 0, out);
    else
        cv::addWeighted(pair.Warped(pair.left, -rest * t, t * t), rest,
                        pair.Warped(pair.right, rest * rest, -rest * t), t, 0, out);
}
