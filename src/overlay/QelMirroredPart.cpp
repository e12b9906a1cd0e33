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
    std::vector<uint32_t> pixels(size_t(width) * size_t(height));
    glReadPixels(fPart.left, fPart.top, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    for (auto row = pixels.begin(); row != pixels.end(); row += width)
        std::reverse(row, row + width);
    glWindowPos2i(fPart.left, fPart.top);
    glDrawPixels(width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
}
