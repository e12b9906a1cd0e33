#pragma once

#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelPassInput.h"

class QelMaterialBinder;

// The faces that the filter lets through, each in its material.
void QelDrawMeshFaces(const QelPassInput& pass, const QelFaceFilter& filter,
                      const QelDrawItem& item, QelMaterialBinder& materials);
