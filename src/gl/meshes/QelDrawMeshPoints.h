#pragma once

#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelPassInput.h"
#include "gl/frame/QelRenderMode.h"

class QelMaterialBinder;

// A dot for each corner of the faces that the filter lets through, or for all vertices of a mesh
// that has no faces.
void QelDrawMeshPoints(const QelPassInput& pass, const QelRenderMode& mode,
                       const QelFaceFilter& filter, const QelDrawItem& item,
                       QelMaterialBinder& materials);
