#pragma once

#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelPassInput.h"
#include "gl/frame/QelRenderMode.h"

// Every face in the colour that names it: red * 65536 + green * 256 + blue is its scene-wide
// number. While the host asks for it, a mesh is one box with the number of its first face.
void QelDrawMeshFaceIDs(const QelPassInput& pass, const QelRenderMode& mode,
                        const QelFaceFilter& filter, const QelDrawItem& item);
