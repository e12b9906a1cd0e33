#include "gl/context/QelGLGuards.h"

#include <GL/glew.h>

#include <algorithm>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/errors/QelGLExceptions.h"

namespace {

void BindFramebuffer(GLenum target, int framebuffer) {
    // Binding a deleted framebuffer would create a new, empty one.
    const auto name = static_cast<GLuint>(framebuffer);
    glBindFramebuffer(target, name && glIsFramebuffer(name) ? name : 0);
}

} // namespace

QelGLAttributeGuard::QelGLAttributeGuard(uint32_t attributes) {
    GLint depth = 0, places = 0;
    glGetIntegerv(GL_ATTRIB_STACK_DEPTH, &depth);
    glGetIntegerv(GL_MAX_ATTRIB_STACK_DEPTH, &places);
    fPushed = depth < places;
    QEL_ASSERT(fPushed, "Too many passes save OpenGL's state inside each other");
    if (!fPushed) return;
    glPushAttrib(attributes);
    fHasBlending = attributes & GL_COLOR_BUFFER_BIT;
    if (!fHasBlending) return;
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &fDrawFramebuffer);
    glGetIntegerv(GL_BLEND_EQUATION_RGB, &fBlendEquations[0]);
    glGetIntegerv(GL_BLEND_EQUATION_ALPHA, &fBlendEquations[1]);
}

QelGLAttributeGuard::~QelGLAttributeGuard() {
    if (!fPushed) return;
    if (!fHasBlending) {
        glPopAttrib();
        return;
    }
    // The choice of draw buffers is among the colour settings, but each framebuffer has its own.
    GLint current = 0;
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &current);
    if (current != fDrawFramebuffer) BindFramebuffer(GL_DRAW_FRAMEBUFFER, fDrawFramebuffer);
    glPopAttrib();
    if (current != fDrawFramebuffer) BindFramebuffer(GL_DRAW_FRAMEBUFFER, current);
    glBlendEquationSeparate(fBlendEquations[0], fBlendEquations[1]);
}

QelGLFramebufferGuard::QelGLFramebufferGuard() {
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &fDraw);
    glGetIntegerv(GL_READ_FRAMEBUFFER_BINDING, &fRead);
    fHasScissor = glIsEnabled(GL_SCISSOR_TEST);
    glGetIntegerv(GL_SCISSOR_BOX, fScissor);
    glDisable(GL_SCISSOR_TEST);
}

QelGLFramebufferGuard::~QelGLFramebufferGuard() {
    BindFramebuffer(GL_DRAW_FRAMEBUFFER, fDraw);
    BindFramebuffer(GL_READ_FRAMEBUFFER, fRead);
    glScissor(fScissor[0], fScissor[1], fScissor[2], fScissor[3]);
    if (fHasScissor) glEnable(GL_SCISSOR_TEST);
}

QelGLMatrixGuard::QelGLMatrixGuard() {
    glGetIntegerv(GL_MATRIX_MODE, &fMode);
    glGetFloatv(GL_PROJECTION_MATRIX, fProjection.data());
    glGetFloatv(GL_MODELVIEW_MATRIX, fModelView.data());
    glGetFloatv(GL_TEXTURE_MATRIX, fTexture.data());
}

QelGLMatrixGuard::~QelGLMatrixGuard() {
    glMatrixMode(GL_PROJECTION);
    glLoadMatrixf(fProjection.data());
    glMatrixMode(GL_TEXTURE);
    glLoadMatrixf(fTexture.data());
    glMatrixMode(GL_MODELVIEW);
    glLoadMatrixf(fModelView.data());
    glMatrixMode(static_cast<GLenum>(fMode));
}

void QelGLZeroState() {
    constexpr GLint kUnits = 8;
    QelLogPrint("Zeroing GL state... \n");
    GLint units = 0;
    glGetIntegerv(GL_MAX_TEXTURE_IMAGE_UNITS, &units);
    for (GLint unit = std::min(units, kUnits) - 1; unit >= 0; --unit) { // the first stays active
        glActiveTexture(GL_TEXTURE0 + unit);
        for (const GLenum target : {GL_TEXTURE_2D, GL_TEXTURE_RECTANGLE_ARB}) {
            glBindTexture(target, 0);
            glDisable(target);
        }
    }
    glUseProgram(0);
    for (const GLenum target : {GL_VERTEX_PROGRAM_ARB, GL_FRAGMENT_PROGRAM_ARB}) {
        glDisable(target);
        glBindProgramARB(target, 0);
    }
    QelGLAssertNoError();
}
