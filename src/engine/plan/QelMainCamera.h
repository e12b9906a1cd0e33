#pragma once

#include "gl/camera/QelGLCamera.h"
#include "scene/frame/QelBoundRecord.h"

// The camera that the render state describes, for the tile of the host's buffer. Throws
// QEL_ERROR_MEMORY without a scene.
QelGLCamera QelMakeMainCamera(const QelBoundRecord& bound);
