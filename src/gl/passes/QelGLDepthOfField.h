// Depth of field: blurs what is out of focus, as a lens does.
#pragma once

#include <functional>
#include <memory>

#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/context/objects/QelGLTexture.h"
#include "gl/frame/QelPassInput.h"
#include "gl/shaders/QelGLProgram.h"

class QelGLDepthOfField {
public:
    // The scene as the lens sees it: from a camera that sees a little more than the frame does.
    using DrawScene = std::function<void(const QelGLView& view, const QelGLTarget& target)>;

    QelGLDepthOfField();

    // Has the scene drawn into a picture of its own, and lays that over the frame, blurred. Without
    // room for it the scene stays sharp. The camera must have perspective.
    void Draw(const QelPassInput& pass, const DrawScene& drawScene);

private:
    struct Picture {
        Picture(int width, int height);

        QelGLTexture2D color, depth;
        QelGLTexture2D front; // how far what lies before the focus spreads over each pixel
        QelGLTexture2D back;  // blurred, without that
        QelGLFramebuffer framebuffer, frontFramebuffer, backFramebuffer;
    };

    bool PreparePicture(int width, int height);
    void BlurBack(const QelPassInput& pass, int margin);
    void LayOverFrame(const QelPassInput& pass, int margin);

    std::unique_ptr<Picture> fPicture;
    QelGLProgram fSearch, fBack, fFront;
};

// The radius, in pixels, to which the lens spreads the softest place of the scene.
float QelGetLargestBlur(const QelGLCamera& camera, const QelRenderState& state);
