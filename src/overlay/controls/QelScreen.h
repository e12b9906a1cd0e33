// Places things by their size on the screen, wherever they are in the scene.
#pragma once

#include <optional>

#include "math/matrix/QelMatrix.h"

struct QelOverlayProjectionState;

struct QelScreen {
    explicit QelScreen(const QelOverlayProjectionState& view);

    QelSSEMatrix toClip; // from the world
    QelSSEMatrix fromClip;
    float left, top; // in the host's window, in pixels
    float width, height;

    // From -1 to 1 on all axes where it can be seen. None for a point behind the viewer.
    std::optional<float4> Project(const float4& point) const;
    float4 Unproject(const float4& point) const;
    // Where such a place lies in the host's window.
    QelVector2 PixelOf(const float4& place) const;
    bool Shows(const float4& point) const;
};

// Shows the square from -1 to 1 upright on the screen, `width` by `height` pixels large, at the
// place and depth of the point. `shift`, in units of the square, moves it off the point. The matrix
// contains a projection, so points must be divided by their w. Returns nothing for a point behind
// the viewer or a size of more than five screens.
std::optional<QelSSEMatrix> QelGetConstantScreenSizeTransform(const QelScreen& screen,
                                                              const float4& point, float width,
                                                              float height,
                                                              const QelVector2& shift = {0, 0});
inline std::optional<QelSSEMatrix> QelGetConstantScreenSizeTransform(const QelScreen& screen,
                                                                     const float4& point,
                                                                     float pixels) {
    return QelGetConstantScreenSizeTransform(screen, point, pixels, pixels);
}

// The length in the scene of half that many pixels at the point: something that reaches this far to
// both sides is `pixels` wide. 0 for a point behind the viewer.
float WorldLengthOfScreenOffset(const QelScreen& screen, const float4& point, float pixels);

// In which direction something lies, as seen from the middle of the screen, in pixels. Upwards when
// it lies straight ahead or behind.
QelVector2 QelDirectionOnScreen(const QelOverlayProjectionState& view, const float4& direction);
// The same for a point of the scene.
QelVector2 QelDirectionOfPoint(const QelOverlayProjectionState& view, const float4& point);

// The point of the scene that is seen where this direction leaves the middle part of the screen.
// That part keeps `margin` pixels on each side.
float4 QelPointAtBorder(const QelScreen& screen, const QelVector2& direction, float margin);

// The point itself, or, when it can't be seen, the one at the border in its direction.
float4 ClampAnchorToScreen(const QelOverlayProjectionState& view, const float4& point,
                           float margin);
