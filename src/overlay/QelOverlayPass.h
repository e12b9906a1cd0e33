// A call of the host's that draws nothing but controls: over the picture, or, with face ids as the
// style, into the item buffer.
#pragma once

#include <cstdint>
#include <functional>

class QelGLCamera;
class QelGLContextManager;
class QelGLOverlayRenderer;
struct RenderRecord;

struct QelOverlayTools {
    QelGLContextManager& context;
    std::function<void()> drawSceneDepth; // fills the depth buffer with the scene
    uint32_t environmentTexture;          // of the image-based light; may be kQelGLNoObject
};

// The record gets the list of controls.
void QelDrawOverlayPass(QelGLOverlayRenderer& renderer, RenderRecord& record,
                        const QelGLCamera& camera, const QelOverlayTools& tools);

// Before the renderer goes: the record must not keep the address of its list.
void QelWithdrawControls(QelGLOverlayRenderer& renderer, RenderRecord& record);
