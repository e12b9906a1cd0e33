// Draws the scene's reflection in the ground.
#pragma once

#include <memory>
#include <optional>

#include "gl/context/QelGLExtraBuffer.h"
#include "gl/frame/QelMirrorImage.h"
#include "gl/frame/QelPassInput.h"
#include "gl/frame/QelRenderMode.h"
#include "gl/passes/transparency/QelGLSortedTransparencyHandler.h"

class QelGLPlanarReflectionRenderer {
public:
    // Nothing when the ground doesn't mirror. The image is valid until the next call.
    std::optional<QelMirrorImage> Draw(const QelPassInput& pass, const QelRenderMode& mode);
    void SceneChanged() { fTransparency.RequestSort(); }

private:
    std::unique_ptr<QelGLTexture2D> fDepth;
    QelGLExtraBuffer fBuffer;
    QelGLSortedTransparencyHandler fTransparency; // has an order of its own here
};
