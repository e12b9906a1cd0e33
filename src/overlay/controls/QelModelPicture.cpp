/*
 * Renders a model into an offscreen buffer and lays the result over the scene as an image.
 * QelDrawModelPicture tries the host's buffer first and makes one of its own when that is missing
 * or incomplete. DrawIntoBuffer clears the chosen buffer and runs the callback under guards, so
 * the caller's framebuffer, matrices and attributes come back before the image is placed.
 */
#include "overlay/controls/QelModelPicture.h"

#include <GL/glew.h>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/context/QelGLGuards.h"
#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/context/objects/QelGLTexture.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLNoObject.h"
#include "overlay/controls/QelControlShapes.h"
#include "records/controls/QelHostOffscreenBuffer.h"

namespace {

// In place of one from the host.
class OwnBuffer {
public:
    explicit OwnBuffer(int size)
        : fColor(GL_RGBA8, size, size), fDepth(GL_DEPTH_COMPONENT24, size, size) {
        const QelGLFramebufferGuard framebuffer;
        fFramebuffer.bind();
        fFramebuffer.attachTexture2D(fColor);
        fFramebuffer.attachRenderbuffer(fDepth);
    }

    // The record only lends the ids, so it is of use no longer than this object.
    QelHostOffscreenBuffer Record() const {
        const auto size = static_cast<uint32_t>(fColor.width());
        return {fColor.objectID(), fFramebuffer.objectID(), {}, size, size};
    }

private:
    // Members are destroyed in reverse order, so the framebuffer goes before the texture and the
    // depth buffer attached to it.
    const QelGLTexture2D fColor;
    const QelGLRenderbuffer fDepth;
    const QelGLFramebuffer fFramebuffer;
};

bool DrawIntoBuffer(const QelHostOffscreenBuffer& buffer, const std::function<void()>& draw) {
    const QelGLFramebufferGuard framebuffer;
    const QelGLMatrixGuard matrices;
    const QelGLAttributeGuard attributes(GL_ALL_ATTRIB_BITS);
    glBindFramebufferEXT(GL_FRAMEBUFFER_EXT, buffer.framebufferID);
    if (!QelGLIsFramebufferComplete()) {
        QelLogPrint(">>>>> ERROR! !!!!!!!!!!!!ALERT:  Skerrow offscreen buffer error\n");
        return false;
    }
    glViewport(0, 0, GLsizei(buffer.width), GLsizei(buffer.height));
    glDepthRange(0, 1);
    // glClear leaves the depth alone while the depth mask is off, so the mask has to be set first.
    glDepthMask(GL_TRUE);
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    // Colours come out multiplied by their alpha, as edges need it when the picture gets smaller.
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    draw();
    return true;
}

} // namespace

const QelHostOffscreenBuffer* QelFindLentBuffer(const QelControlFrame& frame) {
    const QelHostOffscreenBuffer* buffer = frame.overlay.reusableSkerrowOffscreenBuffer;
    // The tests stop at the first failure, so the null test must stay in front of those that read
    // the buffer.
    const bool usable =
        QEL_ASSERT(buffer, "reusableSkerrowOffscreenBuffer pointer is NULL!") &&
        QEL_ASSERT(buffer->framebufferID != kQelGLNoObject,
                   "reusableSkerrowOffscreenFBO id has 'not initialized' (0xbaad) value!") &&
        QEL_ASSERT(glIsFramebufferEXT(buffer->framebufferID),
                   "Reusable skerrow offscreen buffer ID was supplied by Quillmere, but it doesn't "
                   "look like a valid GL FBO ID") &&
        QEL_ASSERT(glIsTexture(buffer->colorTextureID),
                   "Axis Widget Offscreen Buffer texture has invalid value!") &&
        QEL_ASSERT(buffer->width > 0 && buffer->height > 0, "The host's offscreen buffer is empty");
    return usable ? buffer : nullptr;
}

void QelDrawModelPicture(const QelControlFrame& frame, const float4& anchor, float pixels,
                         const std::function<void(float finer)>& draw) {
    constexpr int kOwnSize = 1024;
    // This comes before any buffer is made, so an anchor that can't be placed costs nothing.
    const auto square = QelGetConstantScreenSizeTransform(frame.screen, anchor, pixels);
    if (!square) return;
    QelHostOffscreenBuffer buffer = {};
    const auto drawInto = [&](const QelHostOffscreenBuffer& chosen) {
        buffer = chosen;
        // For a buffer 1024 wide and a picture of 256 pixels, the callback gets 4. The chosen
        // buffer is also remembered for the image below.
        return DrawIntoBuffer(buffer, [&] { draw(static_cast<float>(buffer.width) / pixels); });
    };
    const QelHostOffscreenBuffer* lent = QelFindLentBuffer(frame);
    // It lives to the end of the function, because its texture is still needed when the image is
    // drawn.
    std::optional<OwnBuffer> own;
    if ((!lent || !drawInto(*lent)) && !drawInto(own.emplace(kOwnSize).Record())) return;

    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_TEXTURE_BIT);
    glBindTexture(GL_TEXTURE_2D, buffer.colorTextureID);
    // The smaller levels have to be made after the drawing, or they would show old contents. At
    // 1024 shown as 256, level 2 is the one that fits.
    glGenerateMipmapEXT(GL_TEXTURE_2D);
    glDisable(GL_DEPTH_TEST);
    // The colours already carry their alpha, so they aren't multiplied again: half opaque white is
    // stored as 0.5 and over a scene of 0.2 gives 0.5 + 0.1 = 0.6.
    glBlendFuncSeparate(GL_ONE, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE);
    QelControlShapes shapes(frame);
    shapes.AddImage({buffer.colorTextureID, int(buffer.width), int(buffer.height), true}, *square);
    shapes.DrawImages();
    QelGLErrorCheckpoint();
}
