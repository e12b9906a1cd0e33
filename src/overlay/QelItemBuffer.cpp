#include "overlay/QelItemBuffer.h"

#include <GL/glew.h>

#include "base/QelAssert.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "math/float4.h"
#include "overlay/controls/QelControlFrame.h"
#include "records/QelDrawBuffer.h"

namespace {

bool CanHold(const QelGLTexture2D& buffer, const QelDrawBuffer& itemBuffer) {
    const QelRect& wanted = itemBuffer.allTileRect;
    return itemBuffer.pixels && wanted.top >= 0 && wanted.left >= 0 && wanted.top < wanted.bottom &&
           wanted.left < wanted.right && wanted.bottom <= buffer.height() &&
           wanted.right <= buffer.width();
}

// Dense rows of blue, green, red and alpha, the top one first, as they lie in the framebuffer.
void ReadBack(const QelDrawBuffer& itemBuffer) {
    const QelRect& wanted = itemBuffer.allTileRect;
    glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    for (const GLenum part : {GL_PACK_ROW_LENGTH, GL_PACK_SKIP_ROWS, GL_PACK_SKIP_PIXELS})
        glPixelStorei(part, 0);
    glReadPixels(wanted.left, wanted.top, wanted.right - wanted.left, wanted.bottom - wanted.top,
                 GL_BGRA, GL_UNSIGNED_BYTE, itemBuffer.pixels);
    glPopClientAttrib();
}

} // namespace

bool QelDrawItemBuffer(const QelGLExtraBuffer::Loan& loan, const QelDrawBuffer& itemBuffer,
                       uint32_t background, const std::function<void()>& draw) {
    const bool usable = CanHold(loan.color(), itemBuffer);
    QEL_ASSERT(usable, "The host's item buffer can't be used");
    if (!usable) return false;

    const QelGLExtraBufferTarget target(loan);
    const QelGLAttributeGuard attributes(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    const float4 color = background ? QelKeyColor(background) : float4(0.0f);
    glClearColor(color.x, color.y, color.z, color.w);
    glClearDepth(1);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glDepthMask(GL_TRUE);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    draw();
    ReadBack(itemBuffer);
    QelGLErrorCheckpoint();
    return true;
}
