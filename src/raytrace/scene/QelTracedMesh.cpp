#include "raytrace/scene/QelTracedMesh.h"

#include <algorithm>
#include <span>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "raytrace/look/QelTracedMaterials.h"
#include "raytrace/look/QelTracedObjects.h"
#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshReport.h"
#include "scene/mesh/QelMeshTriangulation.h"

namespace {

constexpr uint32_t kNotRepaired = kQelRepairTypes - 1;

QelDLShadowSettings ShadowSettingsOf(const QelTracedMeshUse& use) {
    if (use.node && use.node->overrides && use.node->overrides->shadowSettings)
        return *use.node->overrides->shadowSettings;
    const QelMesh& mesh = *use.mesh;
    return {mesh.receiveShadows, mesh.castShadows, mesh.shadowCatcher, 0, mesh.opacity};
}

// The flags that all faces of the mesh share; nothing when no ray needs to meet it.
std::optional<uint32_t> CommonFlags(const QelTracedMeshUse& use) {
    if (use.node && QelDLGetNodeRenderFlags(use.node) == QEL_DL_HIDDEN) return {};
    const QelDLShadowSettings settings = ShadowSettingsOf(use);
    uint32_t flags = 0;
    if (settings.castShadows) flags |= ZYN::FACE_CASTS_SHADOWS;
    if (settings.receiveShadows) flags |= ZYN::FACE_RECEIVES_SHADOWS;
    if (settings.shadowCatcher) { // the mesh itself is invisible
        if (!flags) return {};
        QelLogPrint(settings.receiveShadows ? "\tZYN: Mesh is an invisible shadow catcher...\n"
                                            : "\tZYN: Mesh is an invisible shadow caster...\n");
        flags |= settings.receiveShadows ? ZYN::FACE_SHADOW_CATCHER : ZYN::FACE_HIDDEN;
    }
    if (!use.node && !(flags & ZYN::FACE_HIDDEN)) flags |= ZYN::FACE_GROUND | ZYN::FACE_HIDDEN;
    return flags;
}

// Whether there are triangles, and the vertices that they name.
bool HasShape(const QelMesh& mesh) {
    if (mesh.faces < 1 || mesh.vertices < 1 || mesh.triangles < 1) return false;
    if (!mesh.face || !mesh.vertex || !mesh.triangle) return false;
    const std::span corners(mesh.triangle, 3 * size_t(mesh.triangles));
    return QelMeshHasVertex(mesh, *std::ranges::max_element(corners));
}

// What was repaired there, as the first usable colour of its corners tells. Nothing when it makes
// no sense.
std::optional<uint32_t> RepairTypeOf(const QelMesh& mesh, const QelMeshFace& face) {
    for (const uint32_t vertex : QelCornersOf(face)) {
        if (vertex >= uint32_t(mesh.attributes)) continue;
        const float level = mesh.attribute[vertex].x * kQelRepairTypes;
        if (!(level > -1)) continue;
        QEL_ASSERT(level < kQelRepairTypes, "Bad Face Repair Type, Too large", level);
        return level < kQelRepairTypes ? std::optional(uint32_t(level)) : std::nullopt;
    }
    QEL_ASSERT(false, "Bad Face Repair Type, negative");
    return {};
}

} // namespace

std::unique_ptr<QelTracedMesh> QelTracedMesh::Make(const QelTracedMeshUse& use,
                                                   const QelTracedMaterials& materials,
                                                   ZYN::IContext& context) {
    QelLogPrint("\tZYN: \tAdding Mesh '%s' to ZYN structures...\n", use.mesh->name);
    const std::optional<uint32_t> flags = CommonFlags(use);
    if (!flags) {
        QelLogPrint("\tZYN: Mesh is invisible, adding invisible proxy mesh...\n");
        return nullptr;
    }
    QelReportIncompleteMesh(*use.mesh);
    if (HasShape(*use.mesh)) {
        std::unique_ptr<QelTracedMesh> made(new QelTracedMesh(use));
        if (made->DescribeTriangles(*flags, materials)) {
            made->fGeometry =
                QelMade(ZYN::Ref<ZYN::ITriangleMesh>(context.createGeometry("TriangleMesh")));
            made->SetStreams();
            made->UpdateShadowOpacity();
            return made;
        }
    }
    QelLogPrint("\tZYN: WARNING: Mesh data is bad, adding invisible proxy!...\n");
    return nullptr;
}

QelTracedMesh::QelTracedMesh(const QelTracedMeshUse& use)
    : fMesh(*use.mesh),
      fUse(use),
      fPosed(*use.mesh, use.node),
      fShaders(size_t(use.mesh->triangles)),
      fFlags(size_t(use.mesh->triangles)),
      fValues(size_t(use.mesh->triangles)) {}

bool QelTracedMesh::DescribeTriangles(uint32_t flags, const QelTracedMaterials& materials) {
    const size_t triangles = size_t(fMesh.triangles);
    const bool hasColors = fMesh.attributes > 0 && fMesh.attribute;
    bool hasValues = true;
    for (int32_t i = 0; i < fMesh.faces; ++i) {
        const QelMeshFace& face = fMesh.face[i];
        const size_t count = size_t(QelMeshFaceTriangleCount(face));
        if (count > triangles - fFlags.Count()) return false;

        const bool shown = QelDLIsMeshFaceVisible(fMesh, i, fUse.node);
        fFlags.Add(count, shown ? flags : uint32_t(ZYN::FACE_ABSENT));
        ZYN::IShader* shader =
            fUse.node ? materials.ShaderOf(face.materialID) : materials.GroundPlaneShader();
        fShaders.Add(count, shader);
        if (!hasValues) continue;
        const std::optional<uint32_t> value = fUse.showsFaceIDs ? fUse.firstFace + uint32_t(i)
                                              : hasColors       ? RepairTypeOf(fMesh, face)
                                                                : kNotRepaired;
        hasValues = value.has_value();
        fValues.Add(count, value.value_or(0));
    }
    if (!hasValues) fValues.Clear();
    return fFlags.Count() == triangles;
}

void QelTracedMesh::SetStreams() {
    // The ray tracer reads an element for each vertex, and does without arrays that lack some: the
    // faces are flat then, or have no maps.
    fGeometry->setCounts(fMesh.vertices, fMesh.triangles);
    for (const auto& [attribute, vectors] : {std::pair{ZYN::VERTEX_POSITION, fPosed.places},
                                             std::pair{ZYN::VERTEX_NORMAL, fPosed.normals},
                                             std::pair{ZYN::VERTEX_TANGENT, fPosed.tangents},
                                             std::pair{ZYN::VERTEX_BINORMAL, fPosed.binormals}})
        if (vectors.size() >= size_t(fMesh.vertices))
            fGeometry->setVertexStream(attribute, 3, ZYN::FLOAT, vectors.data());
    if (fMesh.texture && fMesh.textures >= fMesh.vertices)
        fGeometry->setVertexStream(ZYN::VERTEX_TEXCOORD0, 2, ZYN::FLOAT, fMesh.texture);

    fGeometry->setFaceStream(ZYN::FACE_INDICES, 3, ZYN::UINT, fMesh.triangle);
    const auto setTriangles = [&](ZYN::FACE_ATTRIBUTE attribute, ZYN::DATA_TYPE type,
                                  const auto& values) {
        if (values.Count() == 0) return;
        fGeometry->setFaceStream(attribute, 1, type, values.Data(),
                                 values.AreEqual() ? ZYN::SAME_FOR_ALL : int16_t(0));
    };
    setTriangles(ZYN::FACE_SHADER, ZYN::POINTER, fShaders);
    setTriangles(ZYN::FACE_FLAGS, ZYN::UINT, fFlags);
    setTriangles(ZYN::FACE_ID, ZYN::UINT, fValues);
}

void QelTracedMesh::SetOnlyHides(bool onlyHides) {
    // The ray tracer reads these flags of a face only when a ray has met it.
    fFlags.ChangeEach([=](uint32_t* flags) {
        // What is invisible hides nothing, and has no shadows to show.
        const bool catches = *flags & ZYN::FACE_SHADOW_CATCHER;
        const uint32_t flag = catches ? ZYN::FACE_RECEIVES_SHADOWS : ZYN::FACE_NOT_RENDERED;
        *flags = catches != onlyHides ? *flags | flag : *flags & ~flag;
    });
}

void QelTracedMesh::UpdateShadowOpacity() {
    fGeometry->setUserScalar(ShadowSettingsOf(fUse).opacity);
}
