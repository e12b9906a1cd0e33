#include "gl/context/QelGLHostScreen.h"

#include <GL/glew.h>

#include <cstdio>
#include <utility>

#include "base/QelLog.h"

namespace {

struct Target {
    GLenum name, binding;
};
constexpr Target kTargets[] = {
    {GL_TEXTURE_2D, GL_TEXTURE_BINDING_2D},
    {GL_TEXTURE_RECTANGLE, GL_TEXTURE_BINDING_RECTANGLE},
    {GL_TEXTURE_2D_MULTISAMPLE, GL_TEXTURE_BINDING_2D_MULTISAMPLE},
    {GL_TEXTURE_CUBE_MAP, GL_TEXTURE_BINDING_CUBE_MAP},
    {GL_TEXTURE_3D, GL_TEXTURE_BINDING_3D},
    {GL_TEXTURE_2D_ARRAY, GL_TEXTURE_BINDING_2D_ARRAY},
    {GL_TEXTURE_2D_MULTISAMPLE_ARRAY, GL_TEXTURE_BINDING_2D_MULTISAMPLE_ARRAY},
    {GL_TEXTURE_CUBE_MAP_ARRAY, GL_TEXTURE_BINDING_CUBE_MAP_ARRAY},
};

void BindOnce(const Target& target, GLuint texture) {
    GLint before = 0;
    glGetIntegerv(target.binding, &before);
    glBindTexture(target.name, texture);
    glBindTexture(target.name, static_cast<GLuint>(before));
}

// OpenGL doesn't tell the target of a texture, but refuses the others. 0 without such a texture.
GLenum FindTarget(GLuint texture) {
    if (!glIsTexture(texture)) return 0; // the name would get a new one
    for (const Target& target : kTargets) {
        BindOnce(target, texture);
        if (glGetError() == GL_NO_ERROR) return target.name;
    }
    return 0;
}

// What is bound now would be bound again whenever the list is called.
bool IsMakingDisplayList() {
    const auto* version = reinterpret_cast<const char*>(glGetString(GL_VERSION));
    int major = 0, minor = 0;
    if (!version || std::sscanf(version, "%d.%d", &major, &minor) != 2) return false; // OpenGL ES
    GLint profile = GL_CONTEXT_COMPATIBILITY_PROFILE_BIT, list = 0;
    if (major > 3 || (major == 3 && minor >= 2)) glGetIntegerv(GL_CONTEXT_PROFILE_MASK, &profile);
    if (profile & GL_CONTEXT_COMPATIBILITY_PROFILE_BIT) glGetIntegerv(GL_LIST_INDEX, &list);
    return list != 0;
}

// GL_NONE without colours.
GLint TypeOfColors() {
    GLint object = GL_NONE, type = GL_NONE;
    glGetFramebufferAttachmentParameteriv(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0,
                                          GL_FRAMEBUFFER_ATTACHMENT_OBJECT_TYPE, &object);
    if (object == GL_NONE) return GL_NONE;
    glGetFramebufferAttachmentParameteriv(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0,
                                          GL_FRAMEBUFFER_ATTACHMENT_COMPONENT_TYPE, &type);
    return type;
}

bool HoldsIntegers() {
    const GLint type = TypeOfColors();
    return type == GL_INT || type == GL_UNSIGNED_INT;
}

// What the host has drawn beside the picture must come back from a copy as it was.
GLenum FormatOfCopy(bool isFramebuffer) {
    GLint bits = 0;
    glGetIntegerv(GL_GREEN_BITS, &bits);
    if (bits <= 8) return GL_RGBA8;
    if (!isFramebuffer || TypeOfColors() != GL_FLOAT) return GL_RGBA16;
    return bits <= 16 ? GL_RGBA16F : GL_RGBA32F;
}

} // namespace

QelGLHostScreen::Copy::Copy(uint32_t format, int width, int height)
    : color(format, width, height) {}

// ---- In the host's context

bool QelGLHostScreen::IsFramebuffer() {
    GLint framebuffer = 0;
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &framebuffer);
    return framebuffer != 0;
}

QelGLHostScreen::QelGLHostScreen(bool sharesObjects) : fSharesObjects(sharesObjects) {
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &fFramebuffer);
    glGetIntegerv(GL_DRAW_BUFFER0, &fDrawBuffer);
    if (fFramebuffer) {
        fColor = Look(static_cast<GLenum>(fDrawBuffer));
        fDepth = Look(GL_DEPTH_ATTACHMENT);
    }
    HandOver();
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

void QelGLHostScreen::Return() {
    TakeOver();
    if (!fSharesObjects || IsMakingDisplayList()) return;
    // A context sees what another one has drawn into a texture when it binds it the next time.
    for (const Attachment& object : {fColor, fDepth, fLentDepth}) {
        for (const Target& target : kTargets)
            if (object.target == target.name) BindOnce(target, static_cast<GLuint>(object.name));
        const auto renderbuffer = static_cast<GLuint>(object.name);
        if (object.type != GL_RENDERBUFFER || !glIsRenderbuffer(renderbuffer)) continue;
        GLint before = 0;
        glGetIntegerv(GL_RENDERBUFFER_BINDING, &before);
        glBindRenderbuffer(GL_RENDERBUFFER, renderbuffer);
        glBindRenderbuffer(GL_RENDERBUFFER, static_cast<GLuint>(before));
    }
}

// ---- From one context to the other. A graphics card may work on both at once.

void QelGLHostScreen::HandOver() {
    if (!fSharesObjects) return;
    if (glFenceSync) fFence = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    fFence ? glFlush() : glFinish(); // a fence that is still here would never be reached there
}

void QelGLHostScreen::TakeOver() {
    const auto fence = static_cast<GLsync>(std::exchange(fFence, nullptr));
    if (!fence) return;
    glWaitSync(fence, 0, GL_TIMEOUT_IGNORED);
    glDeleteSync(fence);
}

// ---- In the engine's context

void QelGLHostScreen::Enter() {
    TakeOver();
    for (Attachment* object : {&fColor, &fDepth})
        if (object->type == GL_TEXTURE)
            object->target = FindTarget(static_cast<GLuint>(object->name));
}

void QelGLHostScreen::Attach(uint32_t attachment, const Attachment& object) {
    const auto name = static_cast<GLuint>(object.name);
    switch (object.target) {
        case 0:
            if (object.type == GL_RENDERBUFFER && glIsRenderbuffer(name))
                glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, name);
            return;
        case GL_TEXTURE_2D:
        case GL_TEXTURE_RECTANGLE:
        case GL_TEXTURE_2D_MULTISAMPLE:
            return glFramebufferTexture2D(GL_FRAMEBUFFER, attachment, object.target, name,
                                          object.level);
        case GL_TEXTURE_CUBE_MAP: // without a face it is bound as a whole
            return glFramebufferTexture2D(
                GL_FRAMEBUFFER, attachment,
                object.cubeFace ? GLenum(object.cubeFace) : GL_TEXTURE_CUBE_MAP_POSITIVE_X, name,
                object.level);
        default:
            glFramebufferTextureLayer(GL_FRAMEBUFFER, attachment, name, object.level, object.layer);
    }
}

bool QelGLHostScreen::AttachDepth(const Depth& depth) {
    for (const uint32_t texture : depth.textures) {
        fLentDepth = {GL_TEXTURE, static_cast<int>(texture)};
        fLentDepth.target = FindTarget(texture);
        if (!fLentDepth.target) continue;
        Attach(GL_DEPTH_ATTACHMENT, fLentDepth);
        if (glGetError() == GL_NO_ERROR && QelGLIsFramebufferComplete()) return true;
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, 0);
    }
    fLentDepth = {};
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
    if (HoldsIntegers()) {
        QelLogPrint("ERROR: The host's framebuffer holds integers, which show no colours.\n");
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, 0);
        return; // now it is incomplete
    }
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
    const bool mayHaveDepth = depth.textures != decltype(depth.textures){};
    if (isReady || HasDepth() || !mayHaveDepth || !isThere) return true;
    if (fOurs && AttachDepth(depth)) return true;
    // Windows take no textures, and several samples a pixel ask for as many depths.
    fCopy.emplace(FormatOfCopy(fFramebuffer), depth.width, depth.height);
    fCopy->framebuffer.bind();
    fCopy->framebuffer.attachRenderbuffer(fCopy->color);
    if (AttachDepth(depth)) {
        MoveColors(fOurs ? &*fOurs : nullptr, &fCopy->framebuffer);
        fCopy->framebuffer.bind();
        return true;
    }
    fCopy.reset();
    BindItself();
    return false;
}

void QelGLHostScreen::Finish() {
    if (fCopy) {
        BindItself();
        MoveColors(&fCopy->framebuffer, fOurs ? &*fOurs : nullptr);
    }
    fCopy.reset();
    fOurs.reset();
    HandOver();
}

void QelGLHostScreen::MoveColors(const QelGLFramebuffer* from, const QelGLFramebuffer* to) const {
    const int width = fCopy->color.width(), height = fCopy->color.height();
    glDisable(GL_SCISSOR_TEST);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, from ? from->objectID() : 0);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, to ? to->objectID() : 0);
    glBlitFramebuffer(0, 0, width, height, 0, 0, width, height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
}
