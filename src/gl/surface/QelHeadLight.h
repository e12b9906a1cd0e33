#pragma once

// Lights what fixed-function OpenGL draws next by one lamp above the viewer, in the current colour:
// for pictures without materials, programs or lights of the scene. Leaves OpenGL at the model-view
// matrix.
void QelSetHeadLight();
