// The engine as the plug-in's entry sees it.
#pragma once

#include <memory>

#include "records/engine/QelErrorCode.h"

struct QelTextureKey;
struct RenderRecord;

// The one object that outlives a call of the host: it keeps the renderers, caches and cameras.
// Steps that can fail report through `error`, or throw.
class QelGLEngine {
public:
    virtual ~QelGLEngine() = default;

    // The host may have changed anything in its record since the last call, so this comes first.
    virtual void SetRenderRecord(RenderRecord* record) = 0;

    // Both once, on a new engine that has its record. It can't be used when Init() returns false or
    // reports an error.
    virtual void ReadGPUMemoryBudget() = 0;
    virtual bool Init(QelErrorCode* error) = 0;

    // Only says that the scene has changed; the next frame does the work. To be called on a new
    // engine too.
    virtual void PrepareRenderer(QelErrorCode* error) = 0;

    // One frame or tile into the record's draw buffer. Opens and closes the render itself when it
    // doesn't stand between the two others.
    virtual void DoBeginRender(QelErrorCode* error) = 0;
    virtual void Render(QelErrorCode* error) = 0;
    virtual void DoEndRender(QelErrorCode* error, bool readBack) = 0;

    // The host changed a texture. For a texture that was removed, the id is its bitwise complement.
    virtual void UpdateTexture(QelErrorCode* error, const QelTextureKey& key) = 0;

    // Frees what lies in the GPU's memory; the next frame brings it back.
    virtual void ReleaseGPUResources() = 0;

    // After the render settings changed.
    virtual void UpdateStyleStatusFlag() = 0;
    virtual void InvalidateVolumeRenderer() = 0;

    // Tells the host that the engine works.
    virtual void SetStatusFlag(QelErrorCode* error) = 0;
};

// Makes an engine; null without memory. Tests replace it with an engine of their own.
using QelGLEngineFactory = std::unique_ptr<QelGLEngine> (*)();
extern QelGLEngineFactory QelNewGLEngine;
