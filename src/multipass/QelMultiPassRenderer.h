// Runs the graph of a drawn style, tile by tile, on the graphics card.
//
// Row 0 of every picture is its top row, in the textures that go from kernel to kernel as in the
// framebuffer that gets the result.
#pragma once

#include <functional>
#include <map>
#include <utility>

#include "gl/camera/QelGLCamera.h"
#include "gl/shaders/QelCgShader.h"
#include "multipass/QelEightViews.h"
#include "multipass/QelMultiPassCanvas.h"
#include "multipass/QelMultiPassGraph.h"
#include "multipass/QelMultiPassTile.h"

// What the graph needs of the frame that it draws.
struct QelMultiPassFrame {
    // In pixels of the picture, or between them where the picture is drawn smaller than it will be.
    struct Window {
        double top, left, bottom, right;
    };

    const QelGLCamera* camera = nullptr;
    const QelDrawBuffer* buffer = nullptr;
    Window window = {}; // fills the viewport when Render() is called
    const QelRenderSettings* settings = nullptr;
    uint32_t postProcessing = 0; // QelPostProcessing

    // The scene into the framebuffer and viewport that are bound, by the ordinary renderer.
    std::function<void(const QelGLCamera& camera, const QelRenderSettings& settings)> drawScene;
    std::function<uint32_t()> getPenTexture; // kQelGLNoObject without one
};

// A context must be current for all of this, the destructor included.
class QelMultiPassRenderer {
public:
    QelMultiPassRenderer(QelShaderProviderCallback provider, QelMultiPassGraph graph)
        : fProvider(provider), fGraph(std::move(graph)) {}

    // Draws one tile into the framebuffer that is bound. Throws when a target can't be made, and
    // what drawing the scene throws.
    void Render(const QelMultiPassFrame& frame, const QelRect& tile);

private:
    struct Run; // of the graph, for one tile

    void PrepareCanvases(const QelMultiPassFrame& frame);
    size_t FindTarget(const std::string& sampler) const;
    QelCgShader* GetProgram(size_t kernel);

    const QelShaderProviderCallback fProvider;
    const QelMultiPassGraph fGraph;
    // By the node that reads them and the graph's target. Programs may call their samplers alike,
    // and one may draw what the next reads.
    std::map<std::pair<int, size_t>, QelMultiPassCanvas> fCanvases;
    std::map<size_t, std::unique_ptr<QelCgShader>> fPrograms; // by kernel, made when first needed
    QelEightViews fEightViews;
};
