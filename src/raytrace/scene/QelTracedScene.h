// The ray tracer's copy of the host's scene. It is kept from one render to the next; what changed
// is built anew. The halves of a cut scene share it: its meshes are there once, and each half has
// for itself what lies on them and around them.
#pragma once

#include <array>
#include <optional>

#include "raytrace/look/QelTracedLook.h"
#include "raytrace/look/QelTracedMaterials.h"
#include "raytrace/look/QelTracedTextures.h"
#include "raytrace/scene/QelTracedMeshes.h"
#include "raytrace/scene/QelTracedSheet.h"
#include "raytrace/scene/QelTracedSurroundings.h"
#include "raytrace/scene/QelTracedToolPaths.h"
#include "raytrace/scene/QelTracedWireframe.h"
#include "zyn/zyn.h"

struct QelDisplayList;
struct QelRaytraceRequest;
struct QelScene;

class QelTracedScene {
public:
    // Throws qel_exception without memory.
    QelTracedScene(const ZYN::Ref<ZYN::IContext>& context, bool isPreview);
    ~QelTracedScene();

    // Brings the scene up to date. Throws qel_exception without memory.
    void Update(const QelRaytraceRequest& request);

    // For a later pass of the same picture: only changes where the textures get their pixels, and
    // which half is shown. Clears the scene when the host has another one now, since it may have
    // freed what this one reads. Hosts may make a new display list of the same scene for each pass.
    void FollowHost(const QelRaytraceRequest& request);

    // Null before the first update, and after Clear().
    ZYN::IScene* Get() const { return fScene.get(); }

    // See QelRayTracer.
    void UpdateTexture(const QelTextureKey& key, const QelRect& changed,
                       const QelRenderState& renderState, const QelDisplayList& displayList);
    void ReleaseTextures();
    void ForceFullReload() { fMustRebuild = true; }

    // Drops everything; the next update builds the scene anew.
    void Clear();

private:
    struct Half {
        std::optional<QelTracedSurroundings> surroundings;
        QelTracedWireframe wireframe;
        QelTracedSheet sheet;
        ZYN::Ref<ZYN::IGeometryGroupInst> sheetPlace; // null without a sheet
    };
    // Each pass shows the halves in turn, and the eyes of a picture may stand on both sides of the
    // cut: what is far for one of them is near for the other.
    struct Shown {
        int half = 0;
        bool isCut = false;
        bool hasGround = false;
        bool operator==(const Shown&) const = default;
    };
    static Shown DescribeShown(const QelRaytraceRequest& request);

    void Build(const QelRaytraceRequest& request);
    bool HasGeometryChanged(const QelRaytraceRequest& request) const;
    void LoadGeometry(const QelRaytraceRequest& request);
    void LoadMarks(const QelRaytraceRequest& request, Half* half);
    void ShowSheet(const ZYN::Ref<ZYN::IGeometryGroupInst>& place);
    void ShowHalf(const QelRaytraceRequest& request);
    void UpdateClipping(const QelRaytraceRequest& request);
    void UpdateIndirectLight(const QelRaytraceRequest& request);

    const ZYN::Ref<ZYN::IContext> fContext;
    const bool fIsPreview;
    const ZYN::Ref<ZYN::ILightCollection> fLights;
    QelTracedTextures fTextures;
    QelTracedMaterials fMaterials;
    QelTracedMeshes fMeshes;
    QelTracedToolPaths fToolPaths;
    std::array<Half, 2> fHalves; // the first one is the whole scene when it isn't cut
    Shown fShown;
    const QelScene* fHostScene = nullptr;
    ZYN::Ref<ZYN::IGeometryGroupInst> fMeshGroup; // null without meshes
    ZYN::Ref<ZYN::IGeometryGroupInst> fShownSheet;
    QelTracedContents fContents;
    bool fMustRebuild = false;
    ZYN::Ref<ZYN::IScene> fScene;
};
