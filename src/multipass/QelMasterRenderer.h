// Runs the graph of a drawn style, tile by tile, on the graphics card.
//
// Row 0 of every picture is its top row, in the textures that go from kernel to kernel as in the
// framebuffer that gets the result.
#pragma once

#include <functional>
#include <map>

#include "gl/camera/QelGLCamera.h"
#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/context/objects/QelGLTexture.h"
#include "gl/shaders/QelCgShader.h"
#include "multipass/QelEffectTile.h"
#include "multipass/QelEightViews.h"
#include "multipass/QelMultiPassGraph.h"

// What the graph needs of the frame that it draws.
struct QelEffectFrame {
    const QelGLCamera* camera = nullptr;
    const QelDrawBuffer* buffer = nullptr; // its tile fills the viewport when Render() is called
    const QelRenderSettings* settings = nullptr;
    uint32_t postProcessing = 0; // QelPostProcessing

    // The scene into the framebuffer and viewport that are bound, by the ordinary renderer.
    std::function<void(const QelGLCamera& camera, const QelRenderSettings& settings)> drawScene;
    std::function<uint32_t()> getPenTexture; // kQelGLNoObject without one
};

// A context must be current for all of this, the destructor included.
class QelMasterRenderer {
public:
    QelMasterRenderer(QelShaderProviderCallback provider, QelMultiPassGraph graph)
        : fProvider(provider), fGraph(std::move(graph)) {}

    // Draws one tile into the framebuffer that is bound. Throws when a target can't be made, and
    // what drawing the scene throws.
    void Render(const QelEffectFrame& frame, const QelRect& tile);

private:
    struct Target {
        QelGLTexture2D colors;
        QelGLRenderbuffer depth;
        QelGLFramebuffer framebuffer;

        explicit Target(const QelMultiPassTarget& wanted);
    };
    struct Run; // of the graph, for one tile

    void ClearTargets(const QelEffectFrame& frame);
    Target* FindTarget(const std::string& name);
    QelCgShader* GetProgram(size_t kernel);

    const QelShaderProviderCallback fProvider;
    const QelMultiPassGraph fGraph;
    std::vector<std::unique_ptr<Target>> fTargets;            // in the order of the graph's
    std::map<size_t, std::unique_ptr<QelCgShader>> fPrograms; // by kernel, made when first needed
    QelEightViews fEightViews;
};
