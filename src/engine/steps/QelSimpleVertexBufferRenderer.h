// The plainest look at a scene: every visible mesh out of its vertex buffer, grey in the light of a
// lamp beside the viewer. It needs neither materials nor lights nor programs. For clients, as all
// of this folder.
#pragma once

#include "engine/steps/QelOGLRendererBase.h"

class QelSimpleVertexBufferRenderer : public QelOGLRendererBase {
protected:
    // The look. To change it, set another colour or program afterwards.
    void PreRender(const QelPassInput& pass) override;
    // The meshes, in the look that is current. Nothing on a card without vertex buffers.
    void DoRender(const QelPassInput& pass) override;
};

// Fixed-function faces as they come: nothing smoothed, blended or lit.
void QelGLResetRasterState();
