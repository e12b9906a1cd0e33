#pragma once

#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelPassInput.h"

class QelMaterialBinder;

// The sides of all polygons that the filter lets through.
void QelDrawMeshOutlines(const QelPassInput& pass, const QelFaceFilter& filter,
                         const QelDrawItem& item, QelMaterialBinder& materials);
