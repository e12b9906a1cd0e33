// The engine's interface to the ray tracer. It keeps the ray tracer's copy of the host's scene from
// one render to the next and rebuilds what changed. All calls come from the host's thread.
#pragma once

#include <memory>

#include "raytrace/QelRaytraceRequest.h"

struct QelMaterial;
struct QelTextureKey;
class QelTileReport;

class QelRayTracer {
public:
    // Throws qel_exception when there is no memory.
    QelRayTracer();
    virtual ~QelRayTracer();

    // Renders one picture, or in final quality the pass `progressivePass` of one. Throws nothing.
    QelRaytraceResult DoRaytrace(const QelRaytraceRequest& request);

    // The host changed the part `changed` of a texture. A negative id is the complement of one that
    // is to be hidden.
    void UpdateTexture(const QelTextureKey& key, const QelRect& changed,
                       const QelRenderState& renderState, const QelDisplayList& displayList);

    // The next render fetches every texture anew.
    void ReleaseTextures();

    // The next render builds the whole scene anew.
    void ForceFullReload();

    // Gives all memory back, but the tile report's, which stays with the host's record.
    void Release();

protected:
    enum class Purpose { Scene, MaterialPreview };
    explicit QelRayTracer(Purpose purpose);

private:
    class Bridge;
    Bridge& GetBridge();

    const Purpose fPurpose;
    const std::unique_ptr<QelTileReport> fTileReport;
    std::unique_ptr<Bridge> fBridge; // null after a release
};

// Renders one material on the host's preview model.
class QelMaterialPreviewRayTracer : public QelRayTracer {
public:
    QelMaterialPreviewRayTracer();
    ~QelMaterialPreviewRayTracer() override;

    // Call it before DoRaytrace. Releases the textures of the last preview when they can't serve
    // this one, and tells so.
    bool SetPreviewMaterial(const QelMaterial& material);

private:
    std::unique_ptr<QelMaterial> fPreviewed;
};
