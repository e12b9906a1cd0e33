// The shadow maps of all lights, in one texture.
#pragma once

#include "gl/frame/QelGLPass.h"

class QelGLShadows {
public:
    // Draws the maps anew when they are out of date, and tells the lights where theirs lie.
    void Update(const QelGLPass& pass);

    void Invalidate(); // the scene or its lights have changed
    void Release();
};
