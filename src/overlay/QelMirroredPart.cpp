#include "overlay/QelMirroredPart.h"

#include <GL/glew.h>

#include <algorithm>
#include <vector>

#include "gl/context/QelGLGuards.h"
#include "math/shapes/QelRectangle.h"

void QelMirroredPart::Turn() const {
    const int width = WidthOf(fPart), height = HeightOf(fPart);
    if (width < 1 || height < 1) return;
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_CURRENT_BIT |
                                         GL_TEXTURE_BIT);
    QelGLZeroState();
    for (const GLenum feature :
         {GL_BLEND, GL_DEPTH_TEST, GL_ALPHA_TEST, GL_SCISSOR_TEST, GL_DITHER})
        glDisable(feature);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
    for (const GLenum part : {GL_PACK_ROW_LENGTH, GL_PACK_SKIP_ROWS, GL_PACK_SKIP_PIXELS,
                              GL_UNPACK_ROW_LENGTH, GL_UNPACK_SKIP_ROWS, GL_UNPACK_SKIP_PIXELS})
        glPixelStorei(part, 0);
    std::vector<uint32_t> pixels(size_t(width) * size_t(height));
    glReadPixels(fPart.left, fPart.top, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    for (auto row = pixels.begin(); row != pixels.end(); row += width)
        std::reverse(row, row + width);
    glWindowPos2i(fPart.left, fPart.top);
    glDrawPixels(width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    glPopClientAttrib();
}
