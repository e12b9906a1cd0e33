#pragma once

#include <opencv2/core.hpp>

// How much each pixel differs from the one to which the flow leads it. Without a mistake in the
// flow, and with nothing hidden, that is 0.
cv::Mat QelFlowDifference(const cv::Mat& flow, const cv::Mat& from, const cv::Mat& to);
