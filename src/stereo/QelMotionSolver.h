// Makes in-between pictures of two neighbouring views. The motion of their pixels is estimated
// once.
#pragma once

#include "stereo/QelMotionHost.h"

class QelMotionSolver {
public:
    // All pictures have one size and depth; those whose colours lie apart are joined first. With
    // both masks the foreground, where they are white, and the rest are estimated apart.
    explicit QelMotionSolver(const QelMotionClip& views, const QelMotionClip& masks = {});

    // Time 0 is the left view, 1 the right one.
    QelSharedPicture Interpolate(double time);

private:
    QelMotionHost fHost;
    std::unique_ptr<const QelMotionFlow> fFlow;
};
