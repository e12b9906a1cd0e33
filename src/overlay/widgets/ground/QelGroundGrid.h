// The ground under the scene as an endless grid, one unit of the document wide, with coloured axes.
// For a 3D print, the printer's plate takes its place, with the build volume above.
#pragma once

#include "gl/shaders/QelGLProgram.h"
#include "overlay/controls/QelControlFrame.h"
#include "overlay/styles/QelControlStyles.h"
#include "overlay/widgets/ground/QelGround.h"

struct QelGLGroundPlaneSlice;

class QelGroundGrid {
public:
    QelGroundGrid();

    // `slice` is what the camera sees of the ground. `testsDepth`: the scene's depth is there, and
    // hides what lies behind. The camera's matrices must be loaded.
    void Draw(const QelControlFrame& frame, const QelGround& ground,
              const QelGLGroundPlaneSlice& slice, const GroundPlaneWidgetColorScheme& colors,
              bool testsDepth);
    void Release() { fProgram.Release(); }

private:
    QelGLProgram fProgram;
};
