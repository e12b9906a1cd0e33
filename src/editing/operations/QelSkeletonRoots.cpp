#include "editing/operations/QelSkeletonRoots.h"

#include <string>

#include "base/QelLog.h"
#include "editing/animation/QelAnimationNodes.h"
#include "scene/lists/QelRecordList.h"

namespace {

constexpr uint32_t kSkeletonRootType = 7;
constexpr size_t kNameLength = 255;
constexpr char kSkeletonSuffix[] = "_Skeleton";

QelAnimation* FindNode(QelAnimation* first, uint32_t nodeId) {
    while (first && first->nodeId != nodeId)
        first = first->next;
    return first;
}

// The topmost ancestor; null if the parents form a circle.
QelAnimation* FindRoot(QelAnimation* first, QelAnimation* node) {
    for (const QelAnimation* step = first; step; step = step->next) {
        if (node->parentId == kQelNoAnimationParent) return node;
        QelAnimation* parent = FindNode(first, node->parentId);
        if (!parent) return node;
        node = parent;
    }
    return nullptr;
}

void AttachRoot(QelAnimation* first, QelAnimation* node, uint32_t parentId) {
    QelAnimation* root = node ? FindRoot(first, node) : nullptr;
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

void QelSceneBuildSkeletonRoots(QelScene* scene) {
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
    const std::string name = NameOf(*lastSkinned).substr(0, kNameLength - strlen(kSkeletonSuffix));
    QelAnimation* skeleton = CreateRootNode(*scene, name + kSkeletonSuffix);
    if (!skeleton) return;
    skeleton->nodeType = kSkeletonRootType;
    skeleton->isSkeletonRoot = 1;

    for (const QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        if (mesh->numBones < 1) continue;
        const QelMeshNameNode* firstBone = mesh->boneNameList;
        QelAnimation* bone =
            firstBone ? QelFindRecordByName(&scene->animationList, firstBone->name) : nullptr;
        if (!bone) {
            QelLogPrint(" This skeleton does not have any bone roots. This should never happen");
            continue;
        }
        AttachRoot(scene->animationList, bone, skeleton->nodeId);
        AttachRoot(scene->animationList, QelFindRecordByName(&scene->animationList, mesh->name),
                   skeleton->nodeId);
    }
    QelAppendRecord(&scene->animationList, skeleton);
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
