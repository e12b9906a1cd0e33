// The boxes that volumes fill, drawn into the framebuffer that is bound.
#pragma once

#include <optional>
#include <span>

#include "math/matrix/QelMatrix.h"

class QelGLCamera;

struct QelPlacedBox {
    QelBoundingBox9 box;
    QelSSEMatrix toWorld;
};

struct QelVolumeStroke {
    QelVector3 color;
    float width;
    bool showsCut; // with the outline where the plane meets the box
};

// Opaque lines in a picture whose alpha tells what shines through, and in its depth. Only what lies
// on the positive side of the plane.
void QelDrawVolumeEdges(const QelGLCamera& camera, std::span<const QelPlacedBox> boxes,
                        const QelVolumeStroke& stroke, const std::optional<float4>& plane);

// Into the depth alone.
void QelDrawVolumeDepth(const QelGLCamera& camera, std::span<const QelPlacedBox> boxes);

// In the colour of face 0, which stands for all slices.
void QelDrawVolumeIDs(const QelGLCamera& camera, std::span<const QelPlacedBox> boxes);
