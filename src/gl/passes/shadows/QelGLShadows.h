// The shadow maps of all lights, in one texture.
#pragma once

#include <memory>
#include <vector>

#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/context/objects/QelGLTexture.h"
#include "gl/frame/QelPassInput.h"

class QelGLShadows {
public:
    // Draws the maps anew when they are out of date, and tells the lights where theirs lie.
    void Update(const QelPassInput& pass);

    void Invalidate() { fInputs.clear(); } // the scene or its lights have changed
    void Release();

private:
    // The maps of a light, one after the other.
    struct Maps {
        size_t light;
        int first, count;
    };
    bool PrepareAtlas(int quality);
    bool PrepareTints();
    void Draw(const QelPassInput& pass, const std::vector<Maps>& maps);

    std::unique_ptr<QelGLTexture2D> fAtlas;
    // What see-through things let pass: all together, and the first one alone.
    struct Tints {
        Tints(int width, int height);
        QelGLTexture2D all, first;
        QelGLRenderbuffer firstDepth;
        QelGLFramebuffer firstFramebuffer;
    };
    std::unique_ptr<Tints> fTints; // null until there are some
    std::unique_ptr<QelGLFramebuffer> fFramebuffer;
    bool fIsBroken = false;     // the card has no shadow maps
    std::vector<float> fInputs; // that the maps were drawn for; none: they are out of date
};
