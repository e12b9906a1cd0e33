#include "platform/motion/QelMotionLayers.h"

#include <opencv2/imgproc.hpp>

namespace {

// As floats. A single one that is no finite number would spread over all that is filled in.
cv::Mat ToNumbers(const cv::Mat& image) {
    cv::Mat floats;
    image.convertTo(floats, CV_32F);
    cv::Mat numbers = cv::Mat::zeros(floats.size(), floats.type());
    floats.copyTo(numbers, floats - floats == 0);
    return numbers;
}

// Each channel of a pixel times the pixel's share.
cv::Mat Times(const cv::Mat& image, const cv::Mat& share) {
    cv::Mat shares;
    cv::merge(std::vector<cv::Mat>(size_t(image.channels()), share), shares);
    return image.mul(shares);
}

// The mean colour of the surroundings that have a share, near ones first. `colors` are multiplied
// by their shares. Without any share it is 0.
cv::Mat Surroundings(const cv::Mat& colors, const cv::Mat& share) {
    cv::Mat filled = cv::Mat::zeros(colors.size(), colors.type());
    if (colors.total() > 1) {
        const cv::Size half((colors.cols + 1) / 2, (colors.rows + 1) / 2);
        cv::Mat halfColors, halfShare;
        cv::resize(colors, halfColors, half, 0, 0, cv::INTER_AREA);
        cv::resize(share, halfShare, half, 0, 0, cv::INTER_AREA);
        cv::resize(Surroundings(halfColors, halfShare), filled, colors.size(), 0, 0,
                   cv::INTER_LINEAR);
    }
    Times(colors, 1 / share).copyTo(filled, share > 0);
    return filled;
}

// Fills the pixels that belong to a layer less than others do from those others.
cv::Mat Spread(const cv::Mat& image, const cv::Mat& share) {
    double most = 0;
    cv::minMaxLoc(share, nullptr, &most);
    cv::Mat known;
    cv::threshold(share, known, most / 2, 1, cv::THRESH_BINARY);
    // Half a pixel's share is enough to be sure of it. Below that, its own colour fades out.
    const cv::Mat own = cv::min(2 * share, 1);
    return Times(image, own) + Times(Surroundings(Times(image, known), known), 1 - own);
}

// Keeps the motion of those pixels of a layer that the way back leads home again. The others, and
// what lies beyond the edge, move along with them.
cv::Mat Steady(const cv::Mat& there, const cv::Mat& back, const cv::Mat& share) {
    constexpr float kHome = 1; // pixels
    const cv::Mat returning = QelFollow(there, back);
    cv::Mat found = share.clone();
    for (int y = 0; y < found.rows; ++y)
        for (int x = 0; x < found.cols; ++x)
            if (cv::norm(there.at<cv::Vec2f>(y, x) + returning.at<cv::Vec2f>(y, x)) > kHome)
                found.at<float>(y, x) = 0;
    return Spread(there, found);
}

QelPixelMotion EstimateWithin(const cv::Mat& leftShare, const cv::Mat& rightShare,
                              const cv::Mat& left, const cv::Mat& right,
                              const QelMotionSettings& settings) {
    const auto [toRight, toLeft] = QelPixelMotion::Estimate(left, right, settings);
    return {Steady(toRight, toLeft, leftShare), Steady(toLeft, toRight, rightShare)};
}

// Plain things tell where they go by their outline only. So each pixel also gets brighter with the
// distance from it, inwards, and darker outwards.
cv::Mat CutOut(const cv::Mat& grey, const cv::Mat& mask) {
    constexpr double kMiddle = 128, kPerPixel = 4;
    cv::Mat inwards, outwards, shape, cut;
    cv::distanceTransform(mask > 0.5, inwards, cv::DIST_L2, cv::DIST_MASK_5);
    cv::distanceTransform(mask <= 0.5, outwards, cv::DIST_L2, cv::DIST_MASK_5);
    cv::Mat(inwards - outwards).convertTo(shape, CV_8U, kPerPixel, kMiddle);
    cv::addWeighted(shape, 0.5, grey, 0.5, 0, cut);
    shape.copyTo(cut, mask <= 0.5);
    return cut;
}

// Without the foreground, whose outline would lead the pixels round it astray.
cv::Mat FillIn(const cv::Mat& grey, const cv::Mat& share) {
    cv::Mat floats, bytes;
    grey.convertTo(floats, CV_32F);
    Spread(floats, share).convertTo(bytes, CV_8U);
    return bytes;
}

} // namespace

QelMotionLayers::QelMotionLayers(const cv::Mat& left, const cv::Mat& right, const cv::Mat& leftMask,
                                 const cv::Mat& rightMask, const QelMotionSettings& settings) {
    const cv::Mat leftGrey = QelBrightness(left, settings),
                  rightGrey = QelBrightness(right, settings);
    const cv::Mat leftColors = ToNumbers(left), rightColors = ToNumbers(right);

    fForeground = {EstimateWithin(leftMask, rightMask, CutOut(leftGrey, leftMask),
                                  CutOut(rightGrey, rightMask), settings),
                   leftMask, rightMask, Times(leftColors, leftMask), Times(rightColors, rightMask)};

    // What the foreground hides in both pictures must look like something, too.
    constexpr double kGuessed = 1e-3;
    const cv::Mat leftShare = cv::max(1 - leftMask, kGuessed);
    const cv::Mat rightShare = cv::max(1 - rightMask, kGuessed);
    fRest = {EstimateWithin(leftShare, rightShare, FillIn(leftGrey, leftShare),
                            FillIn(rightGrey, rightShare), settings),
             leftShare, rightShare, Times(Spread(leftColors, leftShare), leftShare),
             Times(Spread(rightColors, rightShare), rightShare)};
}

QelMotionLayers::Mixed QelMotionLayers::Mix(const Layer& layer, float time) {
    Mixed mixed;
    layer.motion.Mix(layer.left, layer.right, time, &mixed.colors);
    layer.motion.Mix(layer.leftShare, layer.rightShare, time, &mixed.share);
    return mixed;
}

cv::Mat QelMotionLayers::Mix(float time) const {
    const Mixed front = Mix(fForeground, time), rest = Mix(fRest, time);
    return front.colors + Times(rest.colors, (1 - front.share) / rest.share);
}
