// What QelOGLEngine draws a frame with. Derive from it and override the steps that you need.
// For clients, as all of this folder.
#pragma once

#include "gl/QelGLSupplementalRenderer.h"
#include "gl/frame/QelPassInput.h"

class QelOGLRendererBase : public QelGLSupplementalRenderer {
public:
    void ReleaseGLResources() override {}

    // Into the framebuffer and viewport that are current. The caches know the scene.
    void Render(const QelPassInput& pass) {
        PreRender(pass);
        DoRender(pass);
        PostRender(pass);
    }

protected:
    virtual void PreRender(const QelPassInput&) {}
    virtual void DoRender(const QelPassInput&) {}
    virtual void PostRender(const QelPassInput&) {}
};
