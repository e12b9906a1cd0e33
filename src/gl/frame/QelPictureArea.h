// The position of the background picture.
#pragma once

class QelGLCamera;
struct QelRenderState;

// In pixels of the layer, rows counted from the top.
struct QelPixelArea {
    float left, top, right, bottom;
};

QelPixelArea QelTileArea(const QelGLCamera& camera);
QelPixelArea QelPictureArea(const QelRenderState& state, const QelGLCamera& camera);
