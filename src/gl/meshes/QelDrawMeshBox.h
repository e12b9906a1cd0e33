#pragma once

#include "gl/frame/QelPassInput.h"
#include "gl/frame/QelRenderMode.h"
#include "math/float4.h"
#include "records/QelBoundingBox9.h"

class QelMaterialBinder;
struct QelDrawItem;

// The box around a mesh: its corners, its twelve lines and where it is cut, or its sides.
void QelDrawMeshBox(const QelPassInput& pass, const QelRenderMode& mode, const QelDrawItem& item,
                    QelMaterialBinder& materials);

// With whatever program and colour are current.
void QelDrawBoxCorners(const QelBoundingBox9& box);
void QelDrawBoxLines(const QelBoundingBox9& box);
void QelDrawBoxSides(const QelBoundingBox9& box);
// Where a plane in the space of the box meets its sides.
void QelDrawBoxCut(const QelBoundingBox9& box, const float4& plane);
