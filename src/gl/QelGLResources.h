// What the engine keeps of OpenGL from frame to frame: the context, the caches and the renderer.
//
//     Bind(record);                     // for each record
//     Start(record);                    // once
//     Activate(); Update(scene); ... Restore();
#pragma once

#include <memory>

#include "gl/QelGLRenderer.h"
#include "gl/cache/QelGLCacher.h"
#include "gl/context/QelGLContextManager.h"

struct QelDrawBuffer;
struct QelTextureKey;

class QelGLResources {
public:
    QelGLResources() = default;
    ~QelGLResources() { Release(); }
    QelGLResources(const QelGLResources&) = delete;
    QelGLResources& operator=(const QelGLResources&) = delete;

    void Bind(const RenderRecord& record) { fContext.UpdateFromRenderRecord(record); }

    // False when OpenGL can't be used. The log says why; nothing is drawn with it from then on.
    bool Start(const RenderRecord& record);
    bool IsUsable() const { return fContents != nullptr; }

    // Around everything that draws. False when there is nothing to draw with.
    bool Activate();
    void Restore() { fContext.RestoreContext(); }

    // All that follows needs an active context. Brings the caches up to date with the scene.
    // `target` tells which tile of a large picture is drawn.
    void Update(const QelSceneInput& scene, const QelDrawBuffer& target);
    void UpdateTexture(const QelTextureKey& key, const QelSceneInput& scene);

    QelGLCacher& Caches() { return fContents->caches; }
    const QelGLCacher& Caches() const { return fContents->caches; }
    QelGLRenderer& Renderer() { return fContents->renderer; }
    QelGLContextManager& Context() { return fContext; }
    const QelGLContextManager& Context() const { return fContext; }

    // All that lies on the card. It comes back when it is needed.
    void Release();

private:
    struct Contents {
        QelGLCacher caches;
        QelGLRenderer renderer;
    };

    QelGLContextManager fContext;
    std::unique_ptr<Contents> fContents;
};
