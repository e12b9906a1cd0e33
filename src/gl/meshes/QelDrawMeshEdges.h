#pragma once

#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelPassInput.h"
#include "gl/frame/QelRenderMode.h"

class QelMaterialBinder;

// The edges that are sharper than the crease angle, the borders, and what is the outline of the
// mesh from here.
void QelDrawMeshEdges(const QelPassInput& pass, const QelRenderMode& mode,
                      const QelFaceFilter& filter, const QelDrawItem& item,
                      QelMaterialBinder& materials);
