#include "overlay/QelItemBuffer.h"

#include <GL/glew.h>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "math/float4.h"
#include "math/shapes/QelRectangle.h"
#include "overlay/controls/QelControlFrame.h"
#include "records/QelDrawBuffer.h"

namespace {

bool CanHold(const QelGLTexture2D& buffer, const QelDrawBuffer& itemBuffer) {
    const QelRect& wanted = itemBuffer.allTileRect;
    return QEL_ASSERT(wanted.top >= 0, "Readback TOP out of buffer bounds!") &&
           QEL_ASSERT(wanted.left >= 0, "Readback LEFT out of buffer bounds!") &&
           QEL_ASSERT(wanted.bottom <= buffer.height(), "Readback BOTTOM out of buffer bounds!") &&
           QEL_ASSERT(wanted.right <= buffer.width(), "Readback RIGHT out of buffer bounds!") &&
           QEL_ASSERT(wanted.left < wanted.right, "Readback LEFT/RIGHT  invalid dimensions!") &&
           QEL_ASSERT(wanted.top < wanted.bottom, "Readback TOP/BOTTOM  invalid dimensions!") &&
           QEL_ASSERT(itemBuffer.pixels,
                      "On-canvas control item buffer not communicated from QM properly!");
}

// Dense rows of blue, green, red and alpha, the top one first, as they lie in the framebuffer.
void ReadBack(const QelDrawBuffer& itemBuffer) {
    const QelRect& wanted = itemBuffer.allTileRect;
    const int width = WidthOf(wanted), height = HeightOf(wanted);
    QelLogPrint(">>>>> Pixel Readback - %d x %d \n", width, height);
    glReadPixels(wanted.left, wanted.top, width, height, GL_BGRA, GL_UNSIGNED_BYTE,
                 itemBuffer.pixels);
}

} // namespace

bool QelDrawItemBuffer(const QelGLExtraBuffer::Loan& loan, const QelDrawBuffer& itemBuffer,
                       uint32_t background, const std::function<void()>& draw) {
    if (!CanHold(loan.color(), itemBuffer)) return false;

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
