#include "gl/QelGLCamera.h"

#include <GL/gl.h>
#include <gtest/gtest.h>

#include "SurfacelessContext.h"
#include "records/QelTypes.h"

namespace {

TEST(GLCamera, TellsWhatOpenGLDrawsWith) {
    MakeContextWithoutSurface();
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    glTranslatef(1, 2, 3);
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glScalef(4, 5, 6);
    glViewport(7, 8, 90, 100);

    double modelView[16], projection[16];
    int viewport[4];
    float direction[3];
    // Turned by a quarter to the left, the camera looks along -x.
    QelCameraGetGLMatrices({0, 0, 0, 0, 90, 0}, modelView, projection, viewport, direction);
    EXPECT_EQ(modelView[14], 3);
    EXPECT_EQ(projection[5], 5);
    EXPECT_EQ(viewport[3], 100);
    EXPECT_NEAR(direction[0], -1, 1e-6f);
    EXPECT_NEAR(direction[2], 0, 1e-6f);
}

} // namespace
