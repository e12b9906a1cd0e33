// Where the host draws to, for the engine's own context. Its window can be used there as it is. Of
// a framebuffer only the textures and buffers are shared, so another one is made around them. Where
// no depth buffer fits, the engine draws into a copy.
#pragma once

#include <cstdint>
#include <optional>

#include "gl/context/objects/QelGLFramebuffer.h"

class QelGLHostScreen {
public:
    QelGLHostScreen(); // while the host's context is current

    // The rest needs the engine's.

    // A texture for a screen without a depth buffer, and the size of both.
    struct Depth {
        uint32_t texture = 0;
        int width = 0, height = 0;
    };
    // False when the texture is no depth buffer, so that the picture has to do without.
    bool Bind(const Depth& depth);
    // Shows the copy, if there is one.
    void Finish();

private:
    struct Attachment {
        int type = 0, name = 0, level = 0, cubeFace = 0, layer = 0;
    };
    struct Copy {
        QelGLFramebuffer framebuffer;
        QelGLRenderbuffer color;
        Copy(int width, int height);
    };
    static Attachment Look(uint32_t attachment);
    static void Attach(uint32_t attachment, const Attachment& object);
    static bool AttachDepth(uint32_t texture);

    void BindItself();
    bool HasDepth() const;
    void MoveColors(const QelGLFramebuffer* from, const QelGLFramebuffer* to) const;

    int fFramebuffer = 0, fDrawBuffer = 0;
    Attachment fColor, fDepth;
    std::optional<QelGLFramebuffer> fOurs;
    std::optional<Copy> fCopy;
};
