// Where the pixels of two pictures lie in each other.
#pragma once

#include <opencv2/core.hpp>

struct QelMotionSettings;

// As bytes: the estimate compares neighbourhoods, not colours.
cv::Mat QelBrightness(const cv::Mat& image, const QelMotionSettings& settings);

// For each pixel the one of `image` that the flow leads to.
cv::Mat QelFollow(const cv::Mat& flow, const cv::Mat& image);

struct QelPixelMotion {
    cv::Mat toRight, toLeft; // how far each pixel of one picture goes to be in the other

    // Of two pictures by their brightness.
    static QelPixelMotion Estimate(const cv::Mat& left, const cv::Mat& right,
                                   const QelMotionSettings& settings);

    // Both pictures moved to `time`, and mixed: the nearer one counts more.
    void Mix(const cv::Mat& left, const cv::Mat& right, float time, cv::Mat* mixed) const;
};
