#include "gl/camera/QelGLMatrices.h"

#include <GL/gl.h>

#include "math/matrix/QelSSEMatrix.h"

void QelCameraGetGLMatrices(const QelPositionRecord& position, double modelView[16],
                            double projection[16], int viewport[4], float viewDirection[3]) {
    glGetDoublev(GL_MODELVIEW_MATRIX, modelView);
    glGetDoublev(GL_PROJECTION_MATRIX, projection);
    glGetIntegerv(GL_VIEWPORT, viewport);
    QelSSEMatrix matrix;
    QelSSEMatrixFromPosition(&matrix, position);
    const float4 direction = matrix * float4(0, 0, -1, 0); // a camera looks along its own -z
    viewDirection[0] = direction.x;
    viewDirection[1] = direction.y;
    viewDirection[2] = direction.z;
}
