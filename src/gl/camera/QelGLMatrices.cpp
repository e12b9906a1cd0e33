#include "gl/camera/QelGLMatrices.h"

#include <GL/gl.h>

#include "math/matrix/QelMatrix.h"

void QelCameraGetGLMatrices(const QelPositionRecord& position, double modelView[16],
                            double projection[16], int viewport[4], float viewDirection[3]) {
    glGetDoublev(GL_MODELVIEW_MATRIX, modelView);
    glGetDoublev(GL_PROJECTION_MATRIX, projection);
    glGetIntegerv(GL_VIEWPORT, viewport);
    // A camera looks along its own -z.
    const QelVector3 direction = TransformDirection(ToMatrix(position), {0, 0, -1});
    viewDirection[0] = direction.x;
    viewDirection[1] = direction.y;
    viewDirection[2] = direction.z;
}
