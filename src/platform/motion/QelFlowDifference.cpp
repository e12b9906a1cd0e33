#include "platform/motion/QelFlowDifference.h"

#include <opencv2/imgproc.hpp>

cv::Mat QelFlowDifference(const cv::Mat& flow, const cv::Mat& from, const cv::Mat& to) {
    cv::Mat places(flow.size(), CV_32FC2), difference;
    for (int y = 0; y < places.rows; ++y)
        for (int x = 0; x < places.cols; ++x)
            places.at<cv::Vec2f>(y, x) = cv::Vec2f(float(x), float(y)) + flow.at<cv::Vec2f>(y, x);
    cv::remap(to, difference, places, cv::noArray(), cv::INTER_LINEAR, cv::BORDER_REPLICATE);
    cv::absdiff(difference, from, difference);
    return difference;
}
