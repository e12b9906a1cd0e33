// One use of a host's mesh in the ray tracer's scene. The mesh's own arrays are used in place, or
// the bent ones of a skinned mesh; what the ray tracer wants to know of each triangle is made here.
#pragma once

#include <memory>
#include <optional>

#include "raytrace/scene/QelTriangleValues.h"
#include "records/QelTypes.h"
#include "scene/skin/QelPosedMesh.h"
#include "zyn/zyn.h"

class QelTracedMaterials;
struct QelDLNode;
struct QelMesh;

// How a mesh is used.
struct QelTracedMeshUse {
    const QelMesh* mesh;
    const QelDLNode* node; // null for the engine's own ground plane
    uint32_t firstFace;    // the scene-wide id of the mesh's first face
    bool showsFaceIDs;     // instead of what was repaired
};

class QelTracedMesh {
public:
    // Null when there is nothing of the mesh to be seen, not even a shadow, and, with a warning,
    // when its arrays don't fit together.
    static std::unique_ptr<QelTracedMesh> Make(const QelTracedMeshUse& use,
                                               const QelTracedMaterials& materials,
                                               ZYN::IContext& context);

    ZYN::Ref<ZYN::ITriangleMesh> Geometry() const { return fGeometry; }

    // Whether the faces aren't drawn, but hide the edges and points behind them.
    void SetOnlyHides(bool onlyHides);

    // How much of its shadow is seen.
    void UpdateShadowOpacity();

private:
    explicit QelTracedMesh(const QelTracedMeshUse& use);

    // False when the faces have other triangles than the mesh.
    bool DescribeTriangles(uint32_t flags, const QelTracedMaterials& materials);
    void SetStreams();

    const QelMesh& fMesh;
    const QelTracedMeshUse fUse;
    const QelPosedMesh fPosed;

    QelTriangleValues<ZYN::IShader*> fShaders; // the materials own them
    QelTriangleValues<uint32_t> fFlags;
    QelTriangleValues<uint32_t> fValues; // face ids or repair types; may be empty

    ZYN::Ref<ZYN::ITriangleMesh> fGeometry; // reads the arrays, so it is destroyed first
};
