// Draws the cartoon and sketch styles: runs the graph that the host has for the style, tile by
// tile.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/passes/QelGLFrame.h"
#include "gl/QelGLSupplementalRenderer.h"
#include "records/QelRenderState.h"
#include "scene/frame/QelBoundRecord.h"

class QelMultiPassRenderer;

// A context must be current for all of this, the destructor included.
class QelDrawnStylePass : public QelGLSupplementalRenderer {
public:
    QelDrawnStylePass();
    ~QelDrawnStylePass() override;

    // Null for a style that no graph draws.
    static const char* GetGraphFile(uint64_t faceStyle);

    // Draws the scene by the ordinary means, through the view and with the settings that a node of
    // the graph gives. The state is the caller's own.
    using DrawScene = std::function<void(const QelGLView& view, QelRenderState& state)>;

    // Into the framebuffer that is bound. Throws when the host's file doesn't describe a graph.
    void Draw(const QelBoundRecord& bound, const QelGLFrame& frame, const QelGLView& view,
              const DrawScene& drawScene);

    void ReleaseGLResources() override;

private:
    std::string fFile; // whose graph the renderer runs
    std::unique_ptr<QelMultiPassRenderer> fRenderer;
};
