#include "multipass/QelMultiPassCanvas.h"

#include <GL/glew.h>

#include "base/QelLog.h"
#include "gl/context/QelGLGuards.h"
#include "gl/errors/QelGLExceptions.h"
#include "records/engine/QelPostProcessing.h"

namespace {

struct Format {
    GLenum internal;
    int channelBits;
};
constexpr Format kFormats[] = {{GL_RGBA8, 8}, {GL_RGBA16F_ARB, 16}, {GL_RGBA32F_ARB, 32}};

const Format& FormatOf(const QelMultiPassTarget& target) {
    return kFormats[size_t(target.precision)];
}

} // namespace

QelMultiPassCanvas::QelMultiPassCanvas(const QelMultiPassTarget& target)
    : colors(FormatOf(target).internal, QEL_MULTI_PASS_BUFFER_SIZE,
             target.slots * QEL_MULTI_PASS_BUFFER_SIZE),
      depth(GL_DEPTH_COMPONENT24, colors.width(), colors.height()) {
    // Outlines compare single pixels: nothing may be smoothed on the way.
    QelGLZeroState();
    glBindTexture(GL_TEXTURE_2D, colors.objectID());
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glBindTexture(GL_TEXTURE_2D, 0);
    framebuffer.bind();
    framebuffer.attachTexture2D(colors);
    framebuffer.attachRenderbuffer(depth);
    if (!QelGLIsFramebufferComplete() || !QelHasChannelBits(FormatOf(target).channelBits)) {
        QelXMLLogPrint(
            "ERROR!!!!!! initializing GL textures as render targets for render buffer %s\n",
            target.name.c_str());
        throw ExceptionOGL("The render target isn't what was asked for");
    }
    QelXMLLogPrint(
        "+Successfully initialized GL buffers for render target %s. (%d, %d). DIMENSIONS: %d x "
        "%d\n",
        target.name.c_str(), int(colors.objectID()), int(depth.objectID()), colors.width(),
        colors.height());
}

bool QelHasChannelBits(int wanted) {
    constexpr struct {
        GLenum bits;
        const char* name;
    } kChannels[] = {{GL_RED_BITS, "Red"},
                     {GL_GREEN_BITS, "Green"},
                     {GL_BLUE_BITS, "Blue"},
                     {GL_ALPHA_BITS, "Alpha"}};
    bool isEqual = true;
    for (const auto& channel : kChannels) {
        GLint bits = 0;
        glGetIntegerv(channel.bits, &bits);
        if (bits == wanted) continue;
        QelXMLLogPrint("ERROR!!!!!! %s Bit Count discrepancy: %d != %d \n", channel.name, bits,
                       wanted);
        isEqual = false;
    }
    return isEqual;
}
