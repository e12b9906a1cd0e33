#include "gl/passes/view/QelShowTexture.h"

#include <GL/glew.h>

#include "base/QelAssert.h"
#include "gl/context/QelGLGuards.h"
#include "gl/errors/QelGLDiagnostics.h"

namespace {

// Draws over everything, without programs and textures.
class PlainSquare {
public:
    PlainSquare() {
        QelGLZeroState();
        for (const GLenum state : {GL_DEPTH_TEST, GL_BLEND, GL_LIGHTING, GL_CULL_FACE,
                                   GL_ALPHA_TEST, GL_POLYGON_OFFSET_FILL})
            glDisable(state);
        glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        for (const GLenum matrix : {GL_TEXTURE, GL_MODELVIEW, GL_PROJECTION}) {
            glMatrixMode(matrix);
            glLoadIdentity();
        }
        glOrtho(0, 1, 0, 1, -1, 1);
    }

    void Draw(bool red, bool green, bool blue) const {
        glColor3f(red, green, blue);
        glBegin(GL_QUADS);
        constexpr int kCorners[][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
        for (const auto& corner : kCorners) {
            glTexCoord2iv(corner);
            glVertex2iv(corner);
        }
        glEnd();
    }

private:
    const QelGLAttributeGuard fAttributes{GL_ALL_ATTRIB_BITS};
    const QelGLMatrixGuard fMatrices;
};

} // namespace

void QelShowTexture(uint32_t texture) {
    const PlainSquare square;
    square.Draw(true, false, false);
    if (!QEL_ASSERT(glIsTexture(texture), "Bad texture ID!")) return;
    glBindTexture(GL_TEXTURE_2D, texture);
    glEnable(GL_TEXTURE_2D);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_REPLACE);
    square.Draw(true, true, true);
    glBindTexture(GL_TEXTURE_2D, 0);
    QelGLErrorCheckpoint();
}

void QelDrawDebugQuad(int view) {
    constexpr int kBlue = 1, kGreen = 2, kRed = 4, kViews = 8;
    const int color = view >= 0 && view < kViews ? view : 0;
    PlainSquare().Draw(color & kRed, color & kGreen, color & kBlue);
}
