#include "gl/frame/QelMeshToEye.h"

#include "gl/camera/QelGLCamera.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelGLView.h"

QelSSEMatrix QelMeshToEye(const QelGLView& view, const QelDrawItem& item) {
    const QelSSEMatrix toWorld = view.camera->GetObjectTransform() * QelSSEMatrix(item.transform);
    const QelSSEMatrix& toEye = view.camera->GetModelViewMatrix();
    return view.mirror ? toEye * QelSSEMatrix(view.mirror->matrix) * toWorld : toEye * toWorld;
}
