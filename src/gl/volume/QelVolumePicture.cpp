#include "gl/volume/QelVolumePicture.h"

#include <GL/glew.h>

#include <algorithm>

#include "base/QelLog.h"

namespace {

constexpr const char* kVertex =
    "void main() { gl_Position = gl_Vertex; gl_TexCoord[0] = gl_MultiTexCoord0; }\n";

// Without a volume the frame stays as it is.
constexpr const char* kFragment =
    "uniform sampler2D volumePicture;\n"
    "uniform float premultiply;\n"
    "void main() {\n"
    "    vec4 seen = texture2D(volumePicture, gl_TexCoord[0].xy);\n"
    "    float opacity = 1.0 - seen.a;\n"
    "    if (opacity <= 0.0) discard;\n"
    "    gl_FragColor = vec4(premultiply > 0.5 ? seen.rgb : seen.rgb / opacity, opacity);\n"
    "}\n";

} // namespace

QelVolumePicture::QelVolumePicture() : fProgram(kVertex, kFragment) {}

bool QelVolumePicture::Prepare(const QelGLTarget& target) {
    const int width = std::min(target.width, kLargestSide);
    const int height = std::min(target.height, kLargestSide);
    if (!fProgram.Prepare() || width < 1 || height < 1) return false;
    if (fFramebuffer && fColor->width() == width && fColor->height() == height) return true;

    QelLogPrint("--- Initializing Main Volume Render Buffer...\n");
    fFramebuffer.reset();
    // Of thin haze each slice changes less than half floats can tell from 1.
    fColor = std::make_unique<QelGLTexture2D>(GL_RGBA32F_ARB, width, height);
    fDepth = std::make_unique<QelGLRenderbuffer>(GL_DEPTH_COMPONENT24, width, height);
    auto framebuffer = std::make_unique<QelGLFramebuffer>();
    const QelGLFramebufferGuard before;
    framebuffer->bind();
    framebuffer->attachTexture2D(*fColor);
    framebuffer->attachRenderbuffer(*fDepth);
    if (!QelGLIsFramebufferComplete()) return false;
    fFramebuffer = std::move(framebuffer);
    return true;
}

QelVolumePicture::Drawing::Drawing(const QelVolumePicture& picture)
    : fAttributes(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT | GL_VIEWPORT_BIT |
                  GL_CURRENT_BIT | GL_LINE_BIT | GL_POLYGON_BIT) {
    picture.fFramebuffer->bind();
    glViewport(0, 0, picture.fColor->width(), picture.fColor->height());
    glDepthRange(0, 1);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glDepthMask(GL_TRUE);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    for (const GLenum feature : {GL_SCISSOR_TEST, GL_CULL_FACE, GL_LIGHTING, GL_CLIP_PLANE0,
                                 GL_ALPHA_TEST, GL_STENCIL_TEST})
        glDisable(feature);
    glClearColor(0, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
}

void QelVolumePicture::DrawInto(const QelGLTarget& target) const {
    const QelGLAttributeGuard attributes(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT |
                                         GL_POLYGON_BIT);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    for (const GLenum feature : {GL_BLEND, GL_CLIP_PLANE0, GL_CULL_FACE, GL_DEPTH_TEST})
        glDisable(feature);
    if (target.keepsTransmittance) {
        glEnable(GL_BLEND);
        glBlendFuncSeparate(GL_ONE, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE_MINUS_SRC_ALPHA);
    }
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, fColor->objectID());
    glUseProgram(fProgram.ID());
    glUniform1f(glGetUniformLocation(fProgram.ID(), "premultiply"),
                target.keepsTransmittance ? 1 : 0);
    glBegin(GL_QUADS);
    for (const auto& [x, y] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
        glTexCoord2i(x, y);
        glVertex2i(2 * x - 1, 2 * y - 1);
    }
    glEnd();
    glUseProgram(0);
    glBindTexture(GL_TEXTURE_2D, 0);
}
