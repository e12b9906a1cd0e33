// The cameras of several views, and the layout of stereo pairs that stand side by side in one
// picture.
#pragma once

#include <vector>

#include "gl/camera/QelGLCamera.h"

struct QelRenderSettings;

// The camera of one of several views; the first is the rightmost.
QelGLCamera QelMakeEyeCamera(const QelGLCamera& camera, int index, int count,
                             const QelRenderSettings& settings);

struct QelSideView {
    QelGLCamera eye; // sees the view's part of the tile
    int index;       // of the view; 0 is the rightmost eye
    int firstColumn; // of the tile, and how many it has there
    int columns;
    bool mirrored; // the view lies the other way round in the picture
};

// From the left. Views without a part in the camera's tile are left out.
std::vector<QelSideView> QelMakeSideViews(const QelGLCamera& camera,
                                          const QelRenderSettings& settings);

bool QelIsSideBySide(uint32_t stereoType); // a QelRenderStyle
