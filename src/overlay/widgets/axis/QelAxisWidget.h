// The handles that move, turn and scale a selected object along its axes, of the same size on the
// screen wherever the object is, and over everything else.
#pragma once

#include "overlay/widgets/axis/QelAxisModel.h"

struct QelAxisReport {
    QelVector3 screenPosition; // pixels, pixels, depth
    QelAxisDirections directions;
};

class QelAxisWidget {
public:
    using Parts = QelAxisModel::Parts;

    // `axes` has unit directions and the object's middle.
    QelAxisWidget(const QelControlFrame& frame, const QelSSEMatrix& axes,
                  const QelAxisWidgetColorTable& colors, const Parts& parts);

    void Draw() const;
    // For the drags that follow a hit test. None in the picture, without a model, or behind the
    // viewer.
    std::optional<QelAxisReport> Report() const;

private:
    const QelControlFrame& fFrame;
    const QelAxisModel fModel;
    const float4 fAnchor;               // the object's middle
    const std::optional<float4> fPlace; // the same on the screen; none: nothing is drawn
    const QelSSEMatrix fToEye;          // from the model to the viewer's axes
    const QelSSEMatrix fToPicture;      // from there to a square picture
    const float fPixels;                // its size on the screen
};
