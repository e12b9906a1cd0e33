// The loop over the scene's meshes that most passes share.
#pragma once

#include "gl/context/QelGLGuards.h"
#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelPassInput.h"
#include "gl/frame/QelRenderMode.h"

class QelMaterialBinder;

// Depth test, blending, room for lines over faces, widths and the camera, as a mode asks for them.
// All of it is put back at its end.
class QelScenePassState {
public:
    QelScenePassState(const QelPassInput& pass, const QelRenderMode& mode);

private:
    const QelGLAttributeGuard fAttributes;
    const QelGLMatrixGuard fMatrices;
};

// Draws what the filter lets through, in the order of the display list.
void QelDrawScene(const QelPassInput& pass, const QelRenderMode& mode, const QelFaceFilter& filter,
                  QelMaterialBinder& materials);
