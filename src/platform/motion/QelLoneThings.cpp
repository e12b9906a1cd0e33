#include "platform/motion/QelLoneThings.h"

#include <algorithm>
#include <opencv2/imgproc.hpp>

#include "platform/motion/QelFlowDifference.h"

namespace {

constexpr int kMargin = 4;       // pixels around a thing
constexpr int kNear = 6;         // pixels that a thing may move and still be followed by the flow
constexpr int kMostPlaces = 256; // with more, the flow as a whole is wrong
constexpr double kAlike = 0.85;  // correlation of a thing with itself in the other picture

// Where a flow leads to another brightness.
cv::Mat FindUnexplained(const cv::Mat& from, const cv::Mat& to, const cv::Mat& flow) {
    constexpr int kDifference = 14; // of 255
    cv::Mat found = QelFlowDifference(flow, from, to);
    cv::threshold(found, found, kDifference, 255, cv::THRESH_BINARY);
    cv::dilate(found, found, cv::getStructuringElement(cv::MORPH_ELLIPSE, {5, 5}));
    return found;
}

cv::Rect Grown(const cv::Rect& rect, int x, int y, const cv::Size& picture) {
    return (rect + cv::Size(2 * x, 2 * y) - cv::Point(x, y)) & cv::Rect({0, 0}, picture);
}

// What the thing in `area` adds to the picture, when the other one shows the place without it. The
// surroundings may have moved a little, as they do at the edge of the area.
cv::Mat TakeOut(const cv::Rect& area, const cv::Mat& other, const cv::Mat& flow, cv::Mat* picture) {
    cv::Mat edge(area.size(), CV_8U, cv::Scalar(255));
    cv::rectangle(edge, {{1, 1}, area.size() - cv::Size(2, 2)}, cv::Scalar(0), cv::FILLED);
    const cv::Scalar motion = cv::mean(flow(area), edge);
    const cv::Matx23f there(1, 0, float(area.x) + float(motion[0]), //
                            0, 1, float(area.y) + float(motion[1]));
    cv::Mat ground, change;
    cv::warpAffine(other, ground, there, area.size(), cv::INTER_LINEAR | cv::WARP_INVERSE_MAP,
                   cv::BORDER_REPLICATE);
    ground.convertTo(ground, CV_32F);
    (*picture)(area).convertTo(change, CV_32F);
    change -= ground;

    // Less and less towards the edge, where nothing must show.
    for (int y = 0; y < change.rows; ++y)
        for (int x = 0; x < change.cols; ++x) {
            const int inside = std::min({x, y, change.cols - 1 - x, change.rows - 1 - y});
            change.at<cv::Vec4f>(y, x) *= std::min(float(inside) / kMargin, 1.0f);
        }
    cv::Mat rest;
    (*picture)(area).convertTo(rest, CV_32F);
    rest -= change;
    rest.convertTo((*picture)(area), picture->type());
    return change;
}

} // namespace

std::vector<QelLoneThing> QelTakeLoneThings(const cv::Mat& leftGrey, const cv::Mat& rightGrey,
                                            const cv::Mat& toRight, const cv::Mat& toLeft,
                                            cv::Mat* left, cv::Mat* right) {
    const cv::Size size = leftGrey.size();
    const int largest = std::max(size.width, size.height) / 8;
    const cv::Mat missing = FindUnexplained(leftGrey, rightGrey, toRight);
    const cv::Mat added = FindUnexplained(rightGrey, leftGrey, toLeft);
    cv::Mat labels, boxes, middles;
    const int count = cv::connectedComponentsWithStats(missing, labels, boxes, middles);

    std::vector<QelLoneThing> things;
    if (count > kMostPlaces) return things;
    const cv::Mat leftBefore = left->clone(), rightBefore = right->clone();
    for (int i = 1; i < count; ++i) {
        const int* const box = boxes.ptr<int>(i);
        const cv::Rect found(box[cv::CC_STAT_LEFT], box[cv::CC_STAT_TOP], box[cv::CC_STAT_WIDTH],
                             box[cv::CC_STAT_HEIGHT]);
        if (std::max(found.width, found.height) > largest) continue;
        const cv::Rect from = Grown(found, kMargin, kMargin, size);
        // Views differ from side to side.
        const cv::Rect around = Grown(from, size.width / 3, kNear, size);
        cv::Mat likeness;
        cv::matchTemplate(rightGrey(around), leftGrey(from), likeness, cv::TM_CCOEFF_NORMED);
        double best = 0;
        cv::Point place;
        cv::minMaxLoc(likeness, nullptr, &best, nullptr, &place);
        const cv::Rect to(around.tl() + place, from.size());
        // Both places must show their ground in the other picture.
        if (!(best > kAlike) || std::abs(to.x - from.x) < std::max(kNear, from.width) ||
            cv::countNonZero(added(to)) == 0)
            continue;
        things.push_back({from.tl(), to.tl(), TakeOut(from, rightBefore, toRight, left),
                          TakeOut(to, leftBefore, toLeft, right)});
    }
    return things;
}

void QelAddLoneThings(const std::vector<QelLoneThing>& things, float time, cv::Mat* picture) {
    for (const QelLoneThing& thing : things) {
        const cv::Point2f place =
            cv::Point2f(thing.from) + time * cv::Point2f(thing.to - thing.from);
        const cv::Point corner(cvFloor(place.x), cvFloor(place.y));
        cv::Mat change = (1 - time) * thing.left + time * thing.right, moved, sum;
        cv::copyMakeBorder(change, change, 0, 1, 0, 1, cv::BORDER_CONSTANT);
        const cv::Matx23f shift(1, 0, place.x - float(corner.x), 0, 1, place.y - float(corner.y));
        cv::warpAffine(change, moved, shift, change.size());

        const cv::Rect whole(corner, moved.size());
        const cv::Rect seen = whole & cv::Rect({0, 0}, picture->size());
        if (seen.empty()) continue;
        (*picture)(seen).convertTo(sum, CV_32F);
        sum += moved(seen - corner);
        sum.convertTo((*picture)(seen), picture->type());
    }
}
