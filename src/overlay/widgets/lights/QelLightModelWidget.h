// Shows a selected infinite or image-based light as a model in the middle of the view. A drag
// anywhere turns both.
#pragma once

#include "overlay/controls/QelControlFrame.h"

struct QelDisplayList;

class QelLightModelWidget {
public:
    // `environment` is the texture of an image-based light; without one it has no model.
    QelLightModelWidget(const QelControlFrame& frame, const QelLight& light, uint32_t environment);

    void Draw() const;

private:
    void DrawModel() const;
    void RegisterDrag() const;

    const QelControlFrame& fFrame;
    const QelDisplayList* fModel = nullptr; // null: nothing is drawn
    const uint32_t fEnvironment;
    QelSSEMatrix fToEye; // from the model to the viewer's axes
    float4 fMiddle;      // of the model
    float fReach = 1;    // from there to the border of the picture
    float fPixels = 0;   // size of the picture
};
