#pragma once

#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelGLPass.h"

class QelMaterialBinder;

// The sides of all polygons that the filter lets through.
void QelDrawMeshOutlines(const QelGLPass& pass, const QelFaceFilter& filter,
                         const QelDrawItem& item, QelMaterialBinder& materials);
