#include "gl/context/QelGLHostScreen.h"

#include <GL/glew.h>

QelGLHostScreen::Copy::Copy(int width, int height) : color(GL_RGBA8, width, height) {}

QelGLHostScreen::QelGLHostScreen() {
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &fFramebuffer);
    glGetIntegerv(GL_DRAW_BUFFER0, &fDrawBuffer);
    if (!fFramebuffer) return;
    fColor = Look(static_cast<GLenum>(fDrawBuffer));
    fDepth = Look(GL_DEPTH_ATTACHMENT);
}

QelGLHostScreen::Attachment QelGLHostScreen::Look(uint32_t attachment) {
    Attachment object;
    const auto get = [attachment](GLenum name, int* value) {
        glGetFramebufferAttachmentParameteriv(GL_DRAW_FRAMEBUFFER, attachment, name, value);
    };
    if (attachment) get(GL_FRAMEBUFFER_ATTACHMENT_OBJECT_TYPE, &object.type);
    if (object.type) get(GL_FRAMEBUFFER_ATTACHMENT_OBJECT_NAME, &object.name);
    if (object.type != GL_TEXTURE) return object;
    get(GL_FRAMEBUFFER_ATTACHMENT_TEXTURE_LEVEL, &object.level);
    get(GL_FRAMEBUFFER_ATTACHMENT_TEXTURE_CUBE_MAP_FACE, &object.cubeFace);
    get(GL_FRAMEBUFFER_ATTACHMENT_TEXTURE_LAYER, &object.layer);
    return object;
}

void QelGLHostScreen::Attach(uint32_t attachment, const Attachment& object) {
    const auto name = static_cast<GLuint>(object.name);
    if (object.type == GL_RENDERBUFFER)
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, name);
    else if (object.cubeFace)
        glFramebufferTexture2D(GL_FRAMEBUFFER, attachment, GLenum(object.cubeFace), name,
                               object.level);
    else if (object.layer)
        glFramebufferTextureLayer(GL_FRAMEBUFFER, attachment, name, object.level, object.layer);
    else // OpenGL doesn't tell which of them it is, but refuses the others
        for (const GLenum target :
             {GL_TEXTURE_2D, GL_TEXTURE_RECTANGLE, GL_TEXTURE_2D_MULTISAMPLE}) {
            glFramebufferTexture2D(GL_FRAMEBUFFER, attachment, target, name, object.level);
            if (glGetError() == GL_NO_ERROR) break;
        }
}

bool QelGLHostScreen::AttachDepth(uint32_t texture) {
    Attach(GL_DEPTH_ATTACHMENT, {GL_TEXTURE, static_cast<int>(texture)});
    if (QelGLIsFramebufferComplete()) return true;
    Attach(GL_DEPTH_ATTACHMENT, {GL_TEXTURE});
    return false;
}

void QelGLHostScreen::BindItself() {
    if (!fFramebuffer) {
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        glDrawBuffer(static_cast<GLenum>(fDrawBuffer));
        glReadBuffer(static_cast<GLenum>(fDrawBuffer));
        return;
    }
    if (fOurs) return fOurs->bind();
    fOurs.emplace().bind();
    Attach(GL_COLOR_ATTACHMENT0, fColor);
    if (fDepth.type) Attach(GL_DEPTH_ATTACHMENT, fDepth);
}

bool QelGLHostScreen::HasDepth() const {
    GLint bits = 0;
    if (!fFramebuffer) glGetIntegerv(GL_DEPTH_BITS, &bits);
    return bits || fDepth.type;
}

bool QelGLHostScreen::Bind(const Depth& depth) {
    if (fCopy) {
        fCopy->framebuffer.bind();
        return true;
    }
    const bool isReady = fOurs.has_value();
    BindItself();
    const bool isThere = QelGLIsFramebufferComplete(); // a context may have no surface
    if (isReady || HasDepth() || !depth.texture || !isThere) return true;
    if (fOurs && AttachDepth(depth.texture)) return true;
    // Windows take no textures, and several samples a pixel ask for as many depths.
    fCopy.emplace(depth.width, depth.height);
    fCopy->framebuffer.bind();
    fCopy->framebuffer.attachRenderbuffer(fCopy->color);
    if (AttachDepth(depth.texture)) {
        MoveColors(fOurs ? &*fOurs : nullptr, &fCopy->framebuffer);
        fCopy->framebuffer.bind();
        return true;
    }
    fCopy.reset();
    BindItself();
    return false;
}

void QelGLHostScreen::Finish() {
    if (!fCopy) return;
    BindItself();
    MoveColors(&fCopy->framebuffer, fOurs ? &*fOurs : nullptr);
}

void QelGLHostScreen::MoveColors(const QelGLFramebuffer* from, const QelGLFramebuffer* to) const {
    const int width = fCopy->color.width(), height = fCopy->color.height();
    glDisable(GL_SCISSOR_TEST);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, from ? from->objectID() : 0);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, to ? to->objectID() : 0);
    glBlitFramebuffer(0, 0, width, height, 0, 0, width, height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
}
