// Lines and dots are wide: those beside a picture reach into it, and tiles only fit together when
// both show their part.
#pragma once

#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLGuards.h"

// As long as it lives, its camera sees more to each side than the viewport shows.
class QelStrokeMargin {
public:
    QelStrokeMargin(const QelGLCamera& camera, float strokeWidth);

    const QelGLCamera& Camera() const { return fCamera; }

private:
    QelGLCamera fCamera;
    const QelGLAttributeGuard fAttributes;
};
