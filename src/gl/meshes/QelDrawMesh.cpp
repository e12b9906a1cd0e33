#include "gl/meshes/QelDrawMesh.h"

#include "gl/frame/QelDrawItem.h"
#include "gl/meshes/QelDrawMeshBox.h"
#include "gl/meshes/QelDrawMeshEdges.h"
#include "gl/meshes/QelDrawMeshFaceIDs.h"
#include "gl/meshes/QelDrawMeshFaces.h"
#include "gl/meshes/QelDrawMeshOutlines.h"
#include "gl/meshes/QelDrawMeshPoints.h"
#include "gl/meshes/QelMeshInTile.h"
#include "records/QelMesh.h"
#include "scene/displaylist/QelDLEdges.h"

void QelDrawMesh(const QelPassInput& pass, const QelRenderMode& mode, const QelFaceFilter& filter,
                 const QelDrawItem& item, QelMaterialBinder& materials) {
    if (item.isVolume) return;
    if (mode.shading == k3DStyleBoundingBox) return QelDrawMeshBox(pass, mode, item, materials);
    if (mode.shading == k3DStyleFaceIDs) return QelDrawMeshFaceIDs(pass, mode, filter, item);
    if (!QelMayBeInTile(pass, item)) return;
    switch (mode.primitive) {
        case QelPrimitive::kPoints:
            return QelDrawMeshPoints(pass, mode, filter, item, materials);
        case QelPrimitive::kLines:
            if (QelDLOutlinesFaces(mode.shading, mode.creaseAngle))
                return QelDrawMeshOutlines(pass, filter, item, materials);
            return QelDrawMeshEdges(pass, mode, filter, item, materials);
        case QelPrimitive::kTriangles:
            return QelDrawMeshFaces(pass, filter, item, materials);
        case QelPrimitive::kVolume:
            return;
    }
}
