// Draws the scene with OpenGL: it sets the order of the passes, and owns what they keep from frame
// to frame. A context must be current for all of this, the destructor included.
//
//     DrawShadowMaps(pass);                     // for each frame
//     DrawBackground(pass);                     // for each view
//     DrawSide(pass, far); DrawCut(pass); DrawSide(pass, near);
#pragma once

#include "gl/frame/QelGLPass.h"
#include "gl/frame/QelRenderMode.h"
#include "gl/passes/QelGLShadows.h"
#include "gl/passes/QelGLSortedTransparencyHandler.h"
#include "gl/texturespace/QelAcceleratedUVRenderer.h"
#include "gl/volume/QelGLVolumeRenderer.h"

class QelGLRenderer {
public:
    void DrawShadowMaps(const QelGLPass& pass);
    void DrawBackground(const QelGLPass& pass);
    void DrawCut(const QelGLPass& pass);

    // The scene, or what a cut leaves of it, in all the primitives that `side` names.
    void DrawSide(const QelGLPass& pass, const QelRenderPasses& side);

    // In place of all that: the faces where they lie in the texture that the host is painting.
    void DrawTextureSpace(const QelGLPass& pass, const QelRenderPasses& side);

    void SceneChanged(); // its meshes, their places or its lights
    void VolumeChanged();
    void Release();

private:
    void DrawFaces(const QelGLPass& pass, const QelRenderMode& mode);

    QelGLShadows fShadows;
    QelGLSortedTransparencyHandler fTransparency;
    QelGLVolumeRenderer fVolume;
    QelAcceleratedUVRenderer fTextureSpace;
};
