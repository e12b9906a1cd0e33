#include "gl/cut/QelGLCut.h"

#include <GL/glew.h>

#include "gl/frame/QelGLView.h"

namespace {

// In eye space, whatever matrix is current.
void Enable(GLenum plane, const float4& equation) {
    const double values[] = {equation.x, equation.y, equation.z, equation.w};
    glPushMatrix();
    glLoadIdentity();
    glClipPlane(plane, values);
    glPopMatrix();
    glEnable(plane);
}

} // namespace

QelGLCut::QelGLCut(const QelGLView& view) {
    if (view.cut) Enable(GL_CLIP_PLANE0, *view.cut);
    if (view.mirror) Enable(GL_CLIP_PLANE1, view.mirror->plane);
}

QelGLCut::~QelGLCut() {
    glDisable(GL_CLIP_PLANE0);
    glDisable(GL_CLIP_PLANE1);
}
