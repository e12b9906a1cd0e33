// A flat drawing that faces the viewer and keeps its size: 180 units on each side, with y downwards
// and angles clockwise.
#pragma once

#include "gl/draw/GLLineCache.h"
#include "gl/draw/GLTriangleCache.h"
#include "overlay/controls/QelControlFrame.h"

constexpr float kQelPanelUnits = 180;

class QelPanel {
public:
    QelPanel(const QelControlFrame& frame, const float4& anchor, float pixels)
        : fFrame(frame), fAnchor(anchor), fPixels(pixels) {}

    // In the panel's units. Lines lie over triangles.
    GLTriangleCache triangles;
    GLLineCache lines;

    // The square from -1 to 1, or the unit circle, at a place of the panel.
    static QelSSEMatrix Placed(const QelVector3& middle, float size) {
        return QelSSEMatrix::Translation(middle.x, middle.y, 0) *
               QelSSEMatrix::Scaling(size / 2, size / 2, 1);
    }

    // A triangle whose tip touches the ring from outside.
    void AddRotator(const QelSSEMatrix& ring, float degrees, float size, float outset,
                    const float4& color);

    void Draw(float lineWidth) const;

    // For the host: from the panel's units to pixels, and the plane in which it stands.
    QelSSEMatrix ToScreen() const;
    float4 Plane() const;

private:
    void DrawShapes(float lineWidth) const;

    const QelControlFrame& fFrame;
    const float4 fAnchor;
    const float fPixels;
};
