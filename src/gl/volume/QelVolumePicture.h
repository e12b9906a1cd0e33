// The picture in which a volume's slices are blended from back to front, before the result goes
// into the frame. Colours are multiplied by their opacity; the alpha tells how much still shines
// through.
#pragma once

#include <memory>

#include "gl/context/QelGLGuards.h"
#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/context/objects/QelGLTexture.h"
#include "gl/frame/QelGLTarget.h"
#include "gl/shaders/QelGLProgram.h"

class QelVolumePicture {
public:
    // While one lives, OpenGL draws into the picture, which starts out clear.
    class Drawing {
    public:
        explicit Drawing(const QelVolumePicture& picture);

    private:
        const QelGLFramebufferGuard fFramebuffer;
        const QelGLAttributeGuard fAttributes;
    };

    // Slices are many, so a larger frame gets a picture of this size, which is stretched.
    static constexpr int kLargestSide = 1024;

    QelVolumePicture();

    // False when the card can't draw into such a picture.
    bool Prepare(const QelGLTarget& target);

    // Puts the picture into the frame: over it when that keeps what shines through, else in place
    // of it, with straight colours.
    void DrawInto(const QelGLTarget& target) const;

private:
    std::unique_ptr<QelGLTexture2D> fColor;
    std::unique_ptr<QelGLRenderbuffer> fDepth;
    std::unique_ptr<QelGLFramebuffer> fFramebuffer;
    QelGLProgram fProgram;
};
