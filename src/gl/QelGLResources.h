// What the engine keeps of OpenGL from frame to frame: its context, and there the caches and the
// renderer.
//
//     Bind(record);                     // for each record
//     Start(record);                    // once
//     Activate(); Update(scene); ... Restore();
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "gl/QelGLRenderer.h"
#include "gl/cache/QelGLCacher.h"
#include "gl/context/QelGLContextManager.h"
#include "records/QelTextureKey.h"

struct QelDrawBuffer;

class QelGLResources {
public:
    // `releaseRest` gives up what others have made with OpenGL.
    explicit QelGLResources(std::function<void()> releaseRest = [] {});
    ~QelGLResources();
    QelGLResources(const QelGLResources&) = delete;
    QelGLResources& operator=(const QelGLResources&) = delete;

    void Bind(const RenderRecord& record); // which must outlive the calls for it

    // False when OpenGL can't be used. The log says why; nothing is drawn with it from then on.
    bool Start(const RenderRecord& record);
    bool IsUsable() const { return fContents != nullptr; }

    // Around everything that draws. Starts anew if that is needed to reach the host's screen. False
    // when there is nothing to draw with.
    bool Activate();
    // Between two frames: false when there is nothing that could be changed.
    bool ActivateContents() { return IsUsable() && Activate(); }
    void Restore() { fContext.RestoreContext(); }

    // Needs an active context. Brings the caches up to date with the scene. `target` tells which
    // tile of a large picture is drawn.
    void Update(const QelSceneInput& scene, const QelDrawBuffer& target);

    // These don't. The images follow with UpdateTextures(), which does, or with the next frame.
    void TextureChanged(const QelTextureKey& key);
    void UpdateTextures(const QelSceneInput& scene);
    void VolumeChanged();
    void CutChanged();
    // Something was thrown amid a frame, which may have left its lists half made.
    void FrameFailed() { fIsIncomplete = true; }

    QelGLCacher& Caches() { return fContents->caches; }
    const QelGLCacher& Caches() const { return fContents->caches; }
    QelGLRenderer& Renderer() { return fContents->renderer; }
    QelGLContextManager& Context() { return fContext; }
    const QelGLContextManager& Context() const { return fContext; }

    // All that lies on the card. It comes back when it is needed.
    void Release();
    void ReleaseMaterials(); // with their images, and the shadows that they let through

private:
    struct Contents {
        QelGLCacher caches;
        QelGLRenderer renderer;
    };

    bool StartHere();
    void ReleaseContents();

    const std::function<void()> fReleaseRest;
    const RenderRecord* fRecord = nullptr;
    QelGLContextManager fContext;
    std::unique_ptr<Contents> fContents;
    bool fIsStarted = false;
    bool fIsIncomplete = false;
    std::vector<QelTextureKey> fChangedTextures;
    std::vector<QelTextureKey> fSwitchedOff; // images, with the complements of their ids
};
