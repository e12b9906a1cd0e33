// Draws one mesh as its mode says: as faces, lines, dots, a box, or the ids of its faces.
#pragma once

#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelPassInput.h"
#include "gl/frame/QelRenderMode.h"

class QelMaterialBinder;

// OpenGL's model-view matrix must place the mesh.
void QelDrawMesh(const QelPassInput& pass, const QelRenderMode& mode, const QelFaceFilter& filter,
                 const QelDrawItem& item, QelMaterialBinder& materials);
