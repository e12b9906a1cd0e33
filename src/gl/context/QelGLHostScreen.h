// Where the host draws to, for the engine's own context. Its window can be used there as it is. Of
// a framebuffer only the textures and buffers are shared, so another one is made around them. Where
// no depth buffer fits, the engine draws into a copy.
//
//     QelGLHostScreen screen(shares); // in the host's context
//     screen.Enter(); screen.Bind(depth); ... screen.Finish(); // in the engine's
//     screen.Return();                // in the host's again
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "gl/context/objects/QelGLFramebuffer.h"

class QelGLHostScreen {
public:
    // Whether the host has bound a framebuffer. Needs its context.
    static bool IsFramebuffer();

    // `sharesObjects`: whether the engine's context sees the textures of the host's.
    explicit QelGLHostScreen(bool sharesObjects);

    void Enter();
    // Textures for a screen without a depth buffer, and the size of both. The first that fits is
    // taken; 0 is none.
    struct Depth {
        std::array<uint32_t, 2> textures = {};
        int width = 0, height = 0;
    };
    // False when none of them is a depth buffer, so that the picture has to do without.
    bool Bind(const Depth& depth);
    // Shows the copy, if there is one, and gives up what was made.
    void Finish();
    void Return();

    bool SharesObjects() const { return fSharesObjects; }

private:
    struct Attachment {
        int type = 0, name = 0, level = 0, cubeFace = 0, layer = 0;
        uint32_t target = 0; // known in the engine's context
    };
    struct Copy {
        QelGLFramebuffer framebuffer;
        QelGLRenderbuffer color;
        Copy(uint32_t format, int width, int height);
    };
    static Attachment Look(uint32_t attachment);
    static void Attach(uint32_t attachment, const Attachment& object);

    void HandOver();
    void TakeOver();
    bool AttachDepth(const Depth& depth);
    void BindItself();
    bool HasDepth() const;
    void MoveColors(const QelGLFramebuffer* from, const QelGLFramebuffer* to) const;

    const bool fSharesObjects;
    void* fFence = nullptr; // behind all that the other context has drawn
    int fFramebuffer = 0, fDrawBuffer = 0;
    Attachment fColor, fDepth, fLentDepth;
    std::optional<QelGLFramebuffer> fOurs;
    std::optional<Copy> fCopy;
};
