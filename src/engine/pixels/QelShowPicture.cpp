#include "engine/pixels/QelShowPicture.h"

#include <GL/glew.h>

#include "gl/context/QelGLGuards.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/frame/QelGLTarget.h"
#include "math/shapes/QelRectangle.h"
#include "records/QelDrawBuffer.h"

void QelShowPicture(const QelDrawBuffer& picture, const QelGLTarget& target) {
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT |
                                         GL_CURRENT_BIT | GL_PIXEL_MODE_BIT);
    QelGLZeroState();
    target.ApplyBlending();
    glDisable(GL_DEPTH_TEST);
    glDepthMask(GL_FALSE);

    GLint viewport[4];
    glGetIntegerv(GL_VIEWPORT, viewport);
    glWindowPos2i(viewport[0], viewport[1]);
    const QelRect& tile = picture.tileRect;
    glPixelZoom(float(viewport[2]) / float(WidthOf(tile)),
                float(viewport[3]) / float(HeightOf(tile)));
    const GLenum format = picture.channelPositions[0] == 0 ? GL_RGBA : GL_BGRA;
    glDrawPixels(WidthOf(tile), HeightOf(tile), format, GL_UNSIGNED_BYTE, picture.pixels);
    QelGLErrorCheckpoint();
}
