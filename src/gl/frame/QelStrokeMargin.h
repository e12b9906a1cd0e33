// Lines and dots have a width, so those just outside a tile reach into it. With this margin they
// are drawn in both tiles, which then fit together.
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
