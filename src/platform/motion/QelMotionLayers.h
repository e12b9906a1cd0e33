// Two pictures taken apart into a foreground and the rest, which move in their own ways.
#pragma once

#include "platform/motion/QelPixelMotion.h"

class QelMotionLayers {
public:
    // The masks are 1 in the foreground and 0 in the rest, as floats.
    QelMotionLayers(const cv::Mat& left, const cv::Mat& right, const cv::Mat& leftMask,
                    const cv::Mat& rightMask, const QelMotionSettings& settings);

    // As floats, in the units of the pictures.
    cv::Mat Mix(float time) const;

private:
    struct Layer {
        QelPixelMotion motion;
        cv::Mat leftShare, rightShare; // how much of each pixel belongs to the layer
        cv::Mat left, right;           // the colours, times that
    };
    struct Mixed {
        cv::Mat colors, share;
    };
    static Mixed Mix(const Layer& layer, float time);

    Layer fForeground, fRest;
};
