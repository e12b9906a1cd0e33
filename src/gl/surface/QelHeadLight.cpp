#include "gl/surface/QelHeadLight.h"

#include <GL/glew.h>

void QelSetHeadLight() {
    constexpr float kFromAbove[] = {0, 1, 1, 0}; // a direction in eye space
    constexpr float kBlack[] = {0, 0, 0, 1}, kDim[] = {0.1f, 0.1f, 0.1f, 1};
    constexpr float kBright[] = {0.8f, 0.8f, 0.8f, 1};
    glMatrixMode(GL_MODELVIEW);
    glPushMatrix();
    glLoadIdentity();
    glLightfv(GL_LIGHT0, GL_POSITION, kFromAbove);
    glPopMatrix();
    glLightfv(GL_LIGHT0, GL_AMBIENT, kDim);
    glLightfv(GL_LIGHT0, GL_DIFFUSE, kBright);
    glLightfv(GL_LIGHT0, GL_SPECULAR, kBlack);
    glEnable(GL_LIGHT0);
    for (GLenum light = GL_LIGHT1; light <= GL_LIGHT7; ++light)
        glDisable(light);

    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, GL_TRUE);
    glMaterialfv(GL_FRONT_AND_BACK, GL_EMISSION, kBlack);
    glColorMaterial(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE);
    glEnable(GL_COLOR_MATERIAL);
    glEnable(GL_LIGHTING);
    glEnable(GL_NORMALIZE);
    glShadeModel(GL_SMOOTH);
}
