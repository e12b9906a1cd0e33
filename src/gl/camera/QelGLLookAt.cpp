#include "gl/camera/QelGLLookAt.h"

#include <GL/gl.h>

#include "math/matrix/QelMatrix.h"

void QelGLMultLookAt(const QelVector3& eye, const QelVector3& centre, const QelVector3& up) {
    const auto toEye = Inverse(CameraToWorld(eye, centre, up));
    glMatrixMode(GL_MODELVIEW);
    if (toEye) glMultMatrixf(toEye->Data());
}
