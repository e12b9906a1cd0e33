#include "raytrace/scene/QelTracedMeshes.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <string_view>
#include <unordered_set>
#include <utility>

#include "base/QelLog.h"
#include "math/matrix/QelMatrix.h"
#include "raytrace/QelRaytraceRequest.h"
#include "raytrace/look/QelTracedLook.h"
#include "raytrace/look/QelTracedMaterials.h"
#include "raytrace/look/QelTracedObjects.h"
#include "records/QelDisplayList.h"
#include "records/QelMaterial.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

// A plane that is clear and mirrors nothing catches no shadows either.
bool IsGroundPlaneSeen(const QelRaytraceRequest& request) {
    const QelMaterial* material = QelDLGetGroundPlaneMaterial(&request.displayList);
    return request.groundPlane && material &&
           (material->transparency < 1 || material->reflection > 0);
}

// A number for what all uses of a mesh read of it.
uint64_t ContentsOf(const QelMesh& mesh) {
    constexpr uint64_t kFactor = 0x9E3779B97F4A7C15;
    uint64_t contents = 0;
    const auto add = [&](const auto* elements, int64_t count) {
        if (!elements || count < 1) return;
        const std::string_view bytes(reinterpret_cast<const char*>(elements),
                                     sizeof *elements * size_t(count));
        contents = contents * kFactor + std::hash<std::string_view>()(bytes);
    };
    add(mesh.vertex, mesh.vertices);
    add(mesh.normal, mesh.normals);
    add(mesh.tangent, mesh.tangents);
    add(mesh.binormal, mesh.binormals);
    add(mesh.texture, mesh.textures);
    add(mesh.attribute, mesh.attributes);
    add(mesh.triangle, 3 * int64_t(mesh.triangles));
    contents = contents * kFactor +
               (mesh.castShadows | mesh.receiveShadows << 8 | mesh.shadowCatcher << 16);
    for (const QelMeshFace& face : QelMeshGetFaces(mesh))
        contents = contents * kFactor + (uint64_t(face.flags) << 32 | uint32_t(face.materialID));
    return contents;
}

} // namespace

bool QelTracedMeshes::Stamp::operator==(const Stamp& other) const {
    return node == other.node && mesh == other.mesh &&
           !memcmp(&timestamp, &other.timestamp, sizeof timestamp) &&
           !memcmp(&matrix, &other.matrix, sizeof matrix) &&
           !memcmp(arrays, other.arrays, sizeof arrays) &&
           !memcmp(counts, other.counts, sizeof counts) &&
           !memcmp(corners, other.corners, sizeof corners);
}

std::vector<QelTracedMeshes::Stamp> QelTracedMeshes::StampsOf(const QelRaytraceRequest& request) {
    std::vector<Stamp> stamps;
    const auto add = [&](const QelDLNode* node, const QelMesh& mesh) {
        stamps.push_back({node,
                          &mesh,
                          node ? node->timestamp : 0,
                          node ? node->matrix : kQelIdentity,
                          {mesh.vertex, mesh.texture, mesh.normal, mesh.tangent, mesh.triangle},
                          {mesh.vertices, mesh.faces, mesh.triangles},
                          {}});
    };
    for (const QelDLNode* node : QelDLWalk(request.displayList.rootNode)) {
        if (const QelMesh* mesh = QelDLModelOf(*node)) add(node, *mesh);
    }
    if (!IsGroundPlaneSeen(request)) return stamps;
    const QelMesh& ground = *request.groundPlane;
    add(nullptr, ground);
    if (ground.vertex && ground.vertices > 0) {
        stamps.back().corners[0] = ground.vertex[0];
        stamps.back().corners[1] = ground.vertex[ground.vertices / 2]; // of a square: opposite
    }
    return stamps;
}

bool QelTracedMeshes::HasChanged(const QelRaytraceRequest& request) const {
    return StampsOf(request) != fStamps;
}

void QelTracedMeshes::Fill(const QelMatrix& matrix, const Parts& parts, Member* member) {
    const bool isShown = member->use.node || fShowsGround;
    if (member->instance && isShown) fGroup->removeChild(member->instance);
    *member = {member->use, QelTracedMesh::Make(member->use, parts.materials, parts.context)};
    if (!member->geometry) return;
    member->geometry->SetOnlyHides(fOnlyHides);
    member->instance = QelMade(parts.context.createGeometryInst());
    member->instance->setGeometry(member->geometry->Geometry());
    member->instance->setLightCollection(parts.lights);
    member->place = QelMade(
        ZYN::Ref<ZYN::IConstTransformer>(parts.context.createTransformer("ConstTransformer")));
    member->place->setMatrix(matrix.m, false);
    member->instance->setTransformer(member->place);
    if (isShown) fGroup->addChild(member->instance);
}

ZYN::Ref<ZYN::IGeometryGroupInst> QelTracedMeshes::Load(const QelRaytraceRequest& request,
                                                        const QelTracedContents& contents,
                                                        const Parts& parts) {
    Clear();
    fStamps = StampsOf(request);
    if (!contents.meshes) return nullptr;

    fGroup = QelMade(parts.context.createGeometryGroupInst());
    const auto add = [&](const QelMesh& mesh, const QelDLNode* node, uint32_t firstFace) {
        fMembers.push_back({{&mesh, node, firstFace, contents.faceIDs}});
        Fill(node ? node->matrix : kQelIdentity, parts, &fMembers.back());
    };

    // Ground planes and hidden nodes take their share of the ids too: picking counts them.
    uint32_t faces = 0;
    uint32_t firstGroundFace = 0;
    for (const QelDLNode* node : QelDLWalk(request.displayList.rootNode)) {
        const QelMesh* mesh = QelDLMeshOf(*node);
        if (!mesh) continue;
        if (mesh->meshKind == kQelMeshGroundPlane)
            firstGroundFace = faces;
        else
            add(*mesh, node, faces);
        faces += uint32_t(mesh->faces);
    }
    if (IsGroundPlaneSeen(request)) add(*request.groundPlane, nullptr, firstGroundFace);
    RememberContents();
    if (request.renderState.groundPlaneBuilt) *request.renderState.groundPlaneBuilt = 1;
    return fGroup;
}

bool QelTracedMeshes::Follow(const QelRaytraceRequest& request, const Parts& parts) {
    std::vector<Stamp> stamps = StampsOf(request);
    const auto isSameMesh = [](const Stamp& a, const Stamp& b) {
        return a.node == b.node && a.mesh == b.mesh && std::ranges::equal(a.counts, b.counts);
    };
    if (!fGroup || !std::ranges::equal(stamps, fStamps, isSameMesh)) return false;
    // Whether the host tells of more than a move.
    const auto isStamped = [&](size_t i) {
        Stamp moved = fStamps[i];
        moved.matrix = stamps[i].matrix;
        return !(stamps[i] == moved);
    };
    // It may tell of a mesh's change at one of the uses only, but filling them all after each move
    // would take longer than the picture.
    std::unordered_set<const void*> seen, changed;
    bool hasOtherArrays = false;
    for (size_t i = 0; i < stamps.size(); ++i) {
        const void* vertices = stamps[i].arrays[0];
        hasOtherArrays |= vertices != fStamps[i].arrays[0];
        if (!isStamped(i)) continue;
        const auto before = fContents.find(vertices);
        if (before == fContents.end() || !seen.insert(vertices).second) continue;
        const uint64_t contents = ContentsOf(*stamps[i].mesh);
        if (std::exchange(before->second, contents) != contents) changed.insert(vertices);
    }
    for (size_t i = 0; i < stamps.size(); ++i) {
        const QelMatrix& matrix = stamps[i].matrix;
        // The ground plane is as large as the scene, and its arrays stay the same ones.
        if (!stamps[i].node || isStamped(i) || changed.contains(stamps[i].arrays[0]))
            Fill(matrix, parts, &fMembers[i]);
        else if (!(stamps[i] == fStamps[i]) && fMembers[i].place)
            fMembers[i].place->setMatrix(matrix.m, false);
    }
    fStamps = std::move(stamps);
    if (hasOtherArrays) RememberContents();
    return true;
}

void QelTracedMeshes::Show(bool ground, bool onlyHides) {
    if (ground != fShowsGround) {
        fShowsGround = ground;
        for (const Member& member : fMembers) {
            if (member.use.node || !member.instance) continue;
            ground ? fGroup->addChild(member.instance) : fGroup->removeChild(member.instance);
        }
    }
    if (onlyHides == fOnlyHides) return;
    fOnlyHides = onlyHides;
    for (const Member& member : fMembers)
        if (member.geometry) member.geometry->SetOnlyHides(onlyHides);
}

void QelTracedMeshes::RememberContents() {
    fContents.clear();
    std::unordered_set<const void*> used;
    for (const Stamp& stamp : fStamps) {
        const void* vertices = stamp.arrays[0];
        if (stamp.node && !used.insert(vertices).second && !fContents.contains(vertices))
            fContents[vertices] = ContentsOf(*stamp.mesh);
    }
}

void QelTracedMeshes::UpdateShadowOpacity() {
    for (const Member& member : fMembers)
        if (member.geometry) member.geometry->UpdateShadowOpacity();
}

void QelTracedMeshes::Clear() {
    fGroup = nullptr; // it reads what the members own
    fMembers.clear();
    fStamps.clear();
    fContents.clear();
}
