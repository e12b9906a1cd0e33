// Frames that show the texture being painted instead of the view: either the scene unrolled over
// the texture, or a stroke projected back into it.
#pragma once

#include "engine/passes/QelGLFrame.h"
#include "engine/passes/QelPicturePlace.h"
#include "gl/texturespace/QelSoftwareUVRenderer.h"
#include "scene/frame/QelBoundRecord.h"

class QelTextureSpacePass {
public:
    // `frame` is null without OpenGL. The camera is the one of the host's view.
    QelPicturePlace Draw(const QelBoundRecord& bound, const QelSceneInput& scene,
                         const QelGLFrame* frame, const QelGLCamera& camera);

    void UpdateTexture(const QelTextureKey& key) { fSoftware.ForgetImage(key.fQuillmereID); }

private:
    QelPicturePlace DrawWithoutGL(const QelBoundRecord& bound, const QelSceneInput& scene);

    QelSoftwareUVRenderer fSoftware;
};
