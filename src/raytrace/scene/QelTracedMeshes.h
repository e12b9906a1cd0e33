// The meshes of the display list in the ray tracer's scene.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "raytrace/scene/QelTracedMesh.h"

struct QelRaytraceRequest;
struct QelTracedContents;

class QelTracedMeshes {
public:
    // Whether the request has other meshes than those that were loaded, or others of their arrays,
    // places or poses. Reads no mesh that the host may have deleted since.
    bool HasChanged(const QelRaytraceRequest& request) const;

    // What the meshes are made with.
    struct Parts {
        const QelTracedMaterials& materials;
        const ZYN::Ref<ZYN::ILightCollection>& lights;
        ZYN::IContext& context;
    };

    // The meshes as a group for the scene's root; null when none are wanted. Throws qel_exception
    // without memory.
    ZYN::Ref<ZYN::IGeometryGroupInst> Load(const QelRaytraceRequest& request,
                                           const QelTracedContents& contents, const Parts& parts);

    // Moves the meshes of the loaded group, and exchanges those whose contents changed. False when
    // the display list has others now, so that all must be loaded anew.
    bool Follow(const QelRaytraceRequest& request, const Parts& parts);

    // What one half of a cut scene shows of them. With `onlyHides` the faces aren't drawn, but hide
    // the edges and points behind them.
    void Show(bool ground, bool onlyHides);

    void UpdateShadowOpacity();

    // Only when no scene shows the group any more.
    void Clear();

private:
    // What tells two states of a mesh's use apart.
    struct Stamp {
        const QelDLNode* node;
        const QelMesh* mesh;
        double timestamp;
        QelMatrix matrix;
        const void* arrays[5];
        int32_t counts[3];
        QelVector3 corners[2]; // of the ground plane, which has no timestamp

        bool operator==(const Stamp& other) const;
    };
    static std::vector<Stamp> StampsOf(const QelRaytraceRequest& request);

    // A mesh in the group. It has neither geometry nor instance when there is nothing to be seen.
    struct Member {
        QelTracedMeshUse use;
        std::unique_ptr<QelTracedMesh> geometry = {};
        ZYN::Ref<ZYN::IGeometryInst> instance = {};
        ZYN::Ref<ZYN::IConstTransformer> place = {};
    };
    void Fill(const QelMatrix& matrix, const Parts& parts, Member* member);
    void RememberContents();

    std::vector<Stamp> fStamps;
    // What the arrays of the vertices, and all that belongs to them, held when they were loaded.
    // Only of meshes with several uses.
    std::unordered_map<const void*, uint64_t> fContents;
    std::vector<Member> fMembers; // in the order of the stamps
    ZYN::Ref<ZYN::IGeometryGroupInst> fGroup;
    bool fShowsGround = true;
    bool fOnlyHides = false;
};
