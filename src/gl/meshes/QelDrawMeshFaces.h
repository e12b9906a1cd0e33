#pragma once

#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelGLPass.h"

class QelMaterialBinder;

// The faces that the filter lets through, each in its material.
void QelDrawMeshFaces(const QelGLPass& pass, const QelFaceFilter& filter, const QelDrawItem& item,
                      QelMaterialBinder& materials);
