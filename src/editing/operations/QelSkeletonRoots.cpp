#include "editing/operations/QelSkeletonRoots.h"

#include <new>
#include <string>

#include "base/QelLog.h"
#include "editing/animation/QelAnimationNodes.h"
#include "scene/contents/QelSceneNodes.h"
#include "scene/lists/QelRecordList.h"

namespace {

constexpr size_t kNameLength = 255;
constexpr char kSkeletonSuffix[] = "_Skeleton";

void AttachRoot(const QelSceneNodes& nodes, QelAnimation* node, uint32_t parentId) {
    QelAnimation* root = node ? nodes.RootOf(node) : nullptr;
    if (root) root->parentId = parentId;
}

std::string NameOf(const QelMesh& mesh) { return {mesh.name, strnlen(mesh.name, kNameLength)}; }

// A node without a parent, with a new id; null without memory.
QelAnimation* CreateRootNode(const QelScene& scene, const std::string& name) {
    QelAnimation* node = QelCreateAnimation();
    if (!node) return nullptr;
    name.copy(node->name, sizeof(node->name) - 1);
    node->nodeId = 1 + QelAnimationMaxNodeId(scene.animationList);
    node->parentId = kQelNoAnimationParent;
    return node;
}

} // namespace

void QelSceneBuildSkeletonRoots(QelScene* scene) try {
    for (const QelAnimation* node = scene->animationList; node; node = node->next) {
        if (node->isSkeletonRoot) return;
    }
    const QelMesh* lastSkinned = nullptr;
    for (const QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        if (mesh->numBones < 1) continue;
        lastSkinned = mesh;
        if (QelFindRecordByName(&scene->animationList, mesh->name)) continue;
        QelAnimation* node = CreateRootNode(*scene, NameOf(*mesh));
        if (!node) QelThrowMemoryError();
        memcpy(node->secondName, node->name, sizeof(node->name));
        QelAppendRecord(&scene->animationList, node);
    }
    if (!lastSkinned) return;
    const QelSceneNodes nodes(scene->animationList);
    const std::string name = NameOf(*lastSkinned).substr(0, kNameLength - strlen(kSkeletonSuffix));
    QelAnimation* skeleton = CreateRootNode(*scene, name + kSkeletonSuffix);
    if (!skeleton) return;
    skeleton->nodeType = kQelSkeletonRootType;
    skeleton->isSkeletonRoot = 1;

    for (const QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        if (mesh->numBones < 1) continue;
        const QelMeshNameNode* firstBone = mesh->boneNameList;
        QelAnimation* bone = firstBone ? nodes.Find(firstBone->name) : nullptr;
        if (!bone) {
            QelLogPrint(" This skeleton does not have any bone roots. This should never happen");
            continue;
        }
        AttachRoot(nodes, bone, skeleton->nodeId);
        AttachRoot(nodes, nodes.Find(mesh->name), skeleton->nodeId);
    }
    QelAppendRecord(&scene->animationList, skeleton);
} catch (const std::bad_alloc&) {
    QelThrowMemoryError();
}

void QelSceneRemoveSkeletonNodes(QelScene* scene) {
    QelAnimation** link = &scene->animationList;
    while (QelAnimation* node = *link) {
        if (!node->isSkeletonRoot) {
            link = &node->next;
            continue;
        }
        for (QelAnimation* child = scene->animationList; child; child = child->next) {
            if (child->parentId == node->nodeId) child->parentId = kQelNoAnimationParent;
        }
        *link = node->next;
        QelReleaseRecord(node);
    }
}
