// What the engine keeps of OpenGL from frame to frame: the contexts, and in each the caches and the
// renderer. The host may lend its own context; the engine has another one for pictures in memory
// while there is none, or the host's can't be used.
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
    // `releaseRest` gives up what others have made with OpenGL, before another context is used.
    explicit QelGLResources(std::function<void()> releaseRest = [] {});
    ~QelGLResources();
    QelGLResources(const QelGLResources&) = delete;
    QelGLResources& operator=(const QelGLResources&) = delete;

    void Bind(const RenderRecord& record); // which must outlive the calls for it

    // False when OpenGL can't be used. The log says why; nothing is drawn with it from then on.
    bool Start(const RenderRecord& record);
    bool IsUsable() const { return fPlace->contents != nullptr; }

    // Around everything that draws. Goes where the record's picture can be drawn, and starts anew
    // there if need be. False when there is nothing to draw with.
    bool Activate();
    // Between two frames: false when there is nothing that could be changed.
    bool ActivateContents();
    void Restore() { fPlace->context.RestoreContext(); }
    // Counts how often the engine went elsewhere. A picture that wasn't read back stayed there.
    int Moves() const { return fMoves; }

    // Needs an active context. Brings the caches up to date with the scene. `target` tells which
    // tile of a large picture is drawn.
    void Update(const QelSceneInput& scene, const QelDrawBuffer& target);

    // These don't. The images follow with UpdateTextures(), which does, or with the next frame.
    void TextureChanged(const QelTextureKey& key);
    void UpdateTextures(const QelSceneInput& scene);
    void VolumeChanged();
    void CutChanged();

    QelGLCacher& Caches() { return fPlace->contents->caches; }
    const QelGLCacher& Caches() const { return fPlace->contents->caches; }
    QelGLRenderer& Renderer() { return fPlace->contents->renderer; }
    QelGLContextManager& Context() { return fPlace->context; }
    const QelGLContextManager& Context() const { return fPlace->context; }

    // All that lies on the card, whichever context is current. It comes back when it is needed.
    void Release();
    void ReleaseMaterials(); // with their images, and the shadows that they let through

private:
    struct Contents {
        QelGLCacher caches;
        QelGLRenderer renderer;
    };
    struct Place {
        QelGLContextManager context;
        std::unique_ptr<Contents> contents;
        std::vector<QelTextureKey> changedTextures;
    };

    Place& ChoosePlace();
    void GoTo(Place& place);
    bool StartHere();
    void Release(Place& place);

    const std::function<void()> fReleaseRest;
    const RenderRecord* fRecord = nullptr;
    Place fHostPlace, fOwnPlace;
    Place* fPlace = &fOwnPlace;
    int fMoves = 0;
    bool fIsStarted = false;
    std::vector<QelTextureKey> fSwitchedOff; // images, with the complements of their ids
};
