// The cameras of several views, and the layout of stereo pairs that stand side by side in one
// picture.
#pragma once

#include <vector>

#include "gl/camera/QelGLCamera.h"
#include "scene/frame/QelViewNumber.h"

struct QelRenderSettings;

QelGLCamera QelMakeEyeCamera(const QelGLCamera& camera, const QelViewNumber& view,
                             const QelRenderSettings& settings);

struct QelSideView {
    QelGLCamera eye; // sees the view's part of the tile
    QelViewNumber number;
    int firstColumn; // of the tile, and how many it has there
    int columns;
    bool mirrored; // the view lies the other way round in the picture
};

// From the left. Views without a part in the camera's tile are left out.
std::vector<QelSideView> QelMakeSideViews(const QelGLCamera& camera,
                                          const QelRenderSettings& settings);

bool QelIsSideBySide(uint32_t stereoType); // a QelRenderStyle
