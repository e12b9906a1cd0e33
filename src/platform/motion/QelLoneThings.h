// Small things that are in another place in the second picture, so far away that a search for the
// motion of all pixels doesn't find them: it would fade them out here and in there.
#pragma once

#include <opencv2/core.hpp>
#include <vector>

struct QelLoneThing {
    cv::Point from, to;
    cv::Mat left, right; // what it changes in its surroundings, as floats, in both pictures
};

// What the flows, which lead from the pixels of one picture to those of the other, don't explain.
// Takes the things out of the pictures. `leftGrey` and `rightGrey` are their brightness as bytes.
std::vector<QelLoneThing> QelTakeLoneThings(const cv::Mat& leftGrey, const cv::Mat& rightGrey,
                                            const cv::Mat& toRight, const cv::Mat& toLeft,
                                            cv::Mat* left, cv::Mat* right);

// Puts them back, on their way at `time`.
void QelAddLoneThings(const std::vector<QelLoneThing>& things, float time, cv::Mat* picture);
