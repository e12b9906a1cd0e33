// Draws the scene with OpenGL: it sets the order of the passes, and owns what they keep from frame
// to frame. A context must be current for all of this, the destructor included.
//
//     DrawShadowMaps(pass);                     // for each frame
//     DrawBackground(pass);                     // for each view
//     DrawSide(pass, far); DrawCut(pass); DrawSide(pass, near);
#pragma once

#include "gl/frame/QelPassInput.h"
#include "gl/frame/QelRenderMode.h"
#include "gl/passes/QelGLDepthOfField.h"
#include "gl/passes/QelGLPlanarReflectionRenderer.h"
#include "gl/passes/shadows/QelGLShadows.h"
#include "gl/passes/transparency/QelGLSortedTransparencyHandler.h"
#include "gl/texturespace/QelAcceleratedUVRenderer.h"
#include "gl/volume/QelGLVolumeRenderer.h"
#include "scene/section/QelSectionOutline.h"

class QelGLRenderer {
public:
    void DrawShadowMaps(const QelPassInput& pass);
    void DrawBackground(const QelPassInput& pass);
    void DrawCut(const QelPassInput& pass);
    // Once more, over a near side of which the frame has only the depth.
    void DrawCutOutline(const QelPassInput& pass);
    // The shadows and the mirror image that the ground shows in that mode, without the scene.
    void DrawCatchers(const QelPassInput& pass, const QelRenderMode& mode);
    void DrawVolumes(const QelPassInput& pass); // both sides of a cut, in place of everything else

    // The scene, or what a cut leaves of it, in all the primitives that `side` names.
    void DrawSide(const QelPassInput& pass, const QelSideLook& side);

    // In place of all that: the faces where they lie in the texture that the host is painting.
    void DrawTextureSpace(const QelPassInput& pass, const QelSideLook& side);
    // The view as a lens sees it. `drawScene` draws it with the calls above.
    void DrawThroughLens(const QelPassInput& pass, const QelGLDepthOfField::DrawScene& drawScene);

    void SceneChanged();                            // its meshes, their places or its lights
    void CutChanged() { fCutOutline.Invalidate(); } // or the meshes, without a new timestamp
    void VolumeChanged();
    void UpdateTexture(const QelTextureKey& key, const QelSceneInput& scene);
    void ReleaseShadows(); // the maps, which come back with the next frame

private:
    void DrawFaces(const QelPassInput& pass, const QelRenderMode& mode);

    QelGLShadows fShadows;
    QelGLPlanarReflectionRenderer fMirror;
    QelGLSortedTransparencyHandler fTransparency;
    QelSectionOutline fCutOutline;
    QelGLVolumeRenderer fVolume;
    QelAcceleratedUVRenderer fTextureSpace;
    QelGLDepthOfField fDepthOfField;
};
