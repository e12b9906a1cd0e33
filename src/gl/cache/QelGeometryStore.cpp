#include "gl/cache/QelGeometryStore.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <set>
#include <unordered_set>
#include <utility>

#include "base/QelLog.h"
#include "base/QelPaths.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelSceneInput.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"
#include "records/engine/QelMarkerFiles.h"
#include "scene/displaylist/QelDLMaterials.h"

namespace {

// Whether the node's copy of the mesh differs from that of other nodes: it hides faces or has a
// pose.
bool HasOwnLook(const QelDrawItem& item) {
    const QelDLOverrides* overrides = item.node->overrides;
    const bool hidesFaces =
        overrides && overrides->visibility && overrides->visibility->kind == QelDLFaceVisibility;
    return hidesFaces || item.mesh->numBones > 0;
}

} // namespace

QelGeometryStore::Look QelGeometryStore::LookOf(const QelDrawItem& item) {
    const QelMesh& mesh = *item.mesh;
    return {&mesh,
            mesh.vertex,
            mesh.face,
            {mesh.vertices, mesh.faces, mesh.triangles},
            HasOwnLook(item)};
}

QelGeometryStore::Changes QelGeometryStore::Refresh(const QelSceneInput& scene) {
    Changes changes;
    const QelDisplayList* displayList = scene.displayList;
    fUseBuffers = !QelMagicFileExists(kMarkerDisableVBO);
    if (!fUseBuffers) QelLogPrint("NO VBO: Vertex buffers are disabled!\n");
    fMaterialCount = displayList ? QelDLGetMaterialCount(*displayList) : 0;
    fRepairColors.assign(scene.repairColors.begin(), scene.repairColors.end());

    std::vector<QelDrawItem> items = QelWalkScene(displayList ? displayList->rootNode : nullptr);
    std::erase_if(items, [](const QelDrawItem& item) { return item.geometryIndex < 0; });
    const bool cameOrWent = items.size() != fNodes.size();
    fNodes.resize(items.size());
    // A change may affect the following nodes, and which faces the others show.
    size_t firstStale = scene.state->vertexBuffersDirty ? 0 : items.size();
    scene.state->vertexBuffersDirty = 0;
    bool showOthers = cameOrWent;
    for (size_t i = 0; i < items.size(); ++i) {
        Node& node = fNodes[i];
        const QelDLNode& source = *items[i].node;
        const Look look = LookOf(items[i]);
        const bool showsOther = node.look != look;
        showOthers |= showsOther;
        // Nodes that show the same mesh may have the same timestamp, too.
        if (node.timestamp != source.timestamp || showsOther || (look.isOwn && cameOrWent))
            firstStale = std::min(firstStale, i);
        if (std::memcmp(&node.transform, &source.matrix, sizeof source.matrix) != 0)
            changes.places = true;
        node.look = look;
        node.timestamp = source.timestamp;
        node.transform = source.matrix;
    }
    if (showOthers) AssignBuffers();
    changes.content = cameOrWent || firstStale < items.size();
    if (firstStale == items.size()) return changes;
    // The host may tell of a mesh's change at one of its uses, while others have copies of their
    // own.
    std::unordered_set<const void*> changed;
    for (size_t i = firstStale; i < fNodes.size(); ++i)
        changed.insert(fNodes[i].look.vertices);
    for (size_t i = 0; i < fNodes.size(); ++i) {
        const bool hasChanged = changed.contains(fNodes[i].look.vertices);
        hasChanged ? fNodes[i].buffer->Invalidate() : fNodes[i].buffer->InvalidateFaces();
        fNodes[i].edges = {};
        fNodes[i].blocks.Clear();
    }
    return changes;
}

void QelGeometryStore::Clear() {
    fNodes.clear();
    fBlocks = {};
}

void QelGeometryStore::AssignBuffers() {
    // Instances are records of their own that point at the same arrays.
    std::map<std::pair<const void*, const void*>, std::shared_ptr<QelGLVertexBuffer>> shared;
    std::set<const QelGLVertexBuffer*> taken;
    for (Node& node : fNodes) {
        std::shared_ptr<QelGLVertexBuffer> unshared;
        auto& first = node.look.isOwn ? unshared : shared[{node.look.vertices, node.look.faces}];
        if (!first) {
            // What a node had before may serve another mesh by now.
            const bool isFree = node.buffer && !taken.contains(node.buffer.get());
            first = isFree ? node.buffer : std::make_shared<QelGLVertexBuffer>(&fBlocks);
            taken.insert(first.get());
        }
        node.buffer = first;
    }
}

QelGeometryStore::Node* QelGeometryStore::Find(const QelDrawItem& item) {
    const bool isThere = item.geometryIndex >= 0 && size_t(item.geometryIndex) < fNodes.size() &&
                         fNodes[size_t(item.geometryIndex)].look.mesh == item.mesh;
    return isThere ? &fNodes[size_t(item.geometryIndex)] : nullptr;
}

const QelGLVertexBuffer* QelGeometryStore::Get(const QelDrawItem& item) {
    Node* node = Find(item);
    if (!node) return nullptr;
    node->buffer->StayInMemory(!fUseBuffers);
    node->buffer->Update(*item.mesh, item.node, fMaterialCount, fRepairColors);
    return node->buffer.get();
}

QelEdgeList* QelGeometryStore::Edges(const QelDrawItem& item) {
    Node* node = Find(item);
    return node ? &node->edges : nullptr;
}

std::span<const QelFaceBlock> QelGeometryStore::Blocks(const QelDrawItem& item) {
    Node* node = Find(item);
    if (!node || item.mesh->numBones > 0) return {};
    return node->blocks.Get(*item.mesh);
}
