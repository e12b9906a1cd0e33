#include "platform/motion/QelPixelMotion.h"

#include <future>
#include <opencv2/imgproc.hpp>
#include <opencv2/video/tracking.hpp>

#include "platform/motion/QelMotionFlow.h"

namespace {

// How badly a flow explains the first picture: the difference from the pixels that it leads to, in
// the mean of a neighbourhood.
cv::Mat ErrorOf(const cv::Mat& flow, const cv::Mat& from, const cv::Mat& to) {
    constexpr int kNeighbourhood = 15;
    cv::Mat error;
    cv::absdiff(QelFollow(flow, to), from, error);
    error.convertTo(error, CV_32F);
    cv::blur(error, error, {kNeighbourhood, kNeighbourhood});
    return error;
}

// A search over patches follows far motions, but among stripes it takes one for another. The fit of
// polynomials stays near: it counts where it moves less and explains as much.
cv::Mat Flow(const cv::Mat& from, const cv::Mat& to, const QelMotionSettings& settings) {
    constexpr float kPixels = 1.5f, kShare = 0.15f; // that hardly matter
    constexpr int kPolynomialPixels = 7;
    constexpr double kHalf = 0.5, kPolynomialSpread = 1.5;
    cv::Mat searched, fitted;
    cv::DISOpticalFlow::create(cv::DISOpticalFlow::PRESET_MEDIUM)->calc(from, to, searched);
    cv::calcOpticalFlowFarneback(from, to, fitted, kHalf, settings.pyramidLevels, settings.window,
                                 settings.smoothingIterations, kPolynomialPixels, kPolynomialSpread,
                                 0);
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

cv::Mat QelBrightness(const cv::Mat& image, const QelMotionSettings& settings) {
    const float* w = settings.channelWeights;
    const float scale = image.depth() == CV_32F ? 255.0f : 1.0f;
    const cv::Matx14f weights(w[0] * scale, w[1] * scale, w[2] * scale, 0);
    cv::Mat grey, bytes;
    cv::transform(image, grey, weights);
    grey.convertTo(bytes, CV_8U);
    return bytes;
}

cv::Mat QelFollow(const cv::Mat& flow, const cv::Mat& image) {
    cv::Mat places(flow.size(), CV_32FC2), found;
    for (int y = 0; y < places.rows; ++y)
        for (int x = 0; x < places.cols; ++x)
            places.at<cv::Vec2f>(y, x) = cv::Vec2f(float(x), float(y)) + flow.at<cv::Vec2f>(y, x);
    cv::remap(image, found, places, cv::noArray(), cv::INTER_LINEAR, cv::BORDER_REPLICATE);
    return found;
}

QelPixelMotion QelPixelMotion::Estimate(const cv::Mat& left, const cv::Mat& right,
                                        const QelMotionSettings& settings) {
    auto back = std::async(std::launch::async, [&] { return Flow(right, left, settings); });
    cv::Mat toRight = Flow(left, right, settings);
    return {toRight, back.get()};
}

void QelPixelMotion::Mix(const cv::Mat& left, const cv::Mat& right, float time,
                         cv::Mat* mixed) const {
    // Each pixel moves by a blend of both estimates.
    const auto move = [this](const cv::Mat& image, float toRightShare, float toLeftShare) {
        cv::Mat places(image.size(), CV_32FC2), moved;
        for (int y = 0; y < places.rows; ++y) {
            cv::Vec2f* row = places.ptr<cv::Vec2f>(y);
            const cv::Vec2f* there = toRight.ptr<cv::Vec2f>(y);
            const cv::Vec2f* back = toLeft.ptr<cv::Vec2f>(y);
            for (int x = 0; x < places.cols; ++x)
                row[x] =
                    cv::Vec2f(float(x), float(y)) + there[x] * toRightShare + back[x] * toLeftShare;
        }
        cv::remap(image, moved, places, cv::noArray(), cv::INTER_LINEAR, cv::BORDER_REPLICATE);
        return moved;
    };
    const float rest = 1 - time;
    cv::addWeighted(move(left, -rest * time, time * time), rest,
                    move(right, rest * rest, -rest * time), time, 0, *mixed);
}
