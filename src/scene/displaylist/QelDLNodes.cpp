#include "scene/displaylist/QelDLNodes.h"

#include "base/QelAssert.h"
#include "scene/displaylist/QelBits.h"
#include "scene/displaylist/QelDLWalk.h"

namespace {

const QelDLVisibility* VisibilityOf(const QelDLNode& node) {
    return node.overrides ? node.overrides->visibility : nullptr;
}

bool IsHidden(const QelDLNode& node) {
    const QelDLVisibility* visibility = VisibilityOf(node);
    return visibility && visibility->kind == QelDLNodeVisibility && !visibility->visible;
}

// From the node's override or else from the mesh. False if there is neither.
bool GetShadowSettings(const QelDLNode& node, QelDLShadowSettings* settings) {
    if (node.overrides && node.overrides->shadowSettings) {
        *settings = *node.overrides->shadowSettings;
        return true;
    }
    const QelMesh* mesh = QelDLMeshOf(node);
    if (!mesh) return false;
    *settings = {mesh->receiveShadows, mesh->castShadows, mesh->shadowCatcher, 0, mesh->opacity};
    return true;
}

bool IsImageBased(const QelLight* light) { return light && light->type == kQelLightImageBased; }

QelDLNode* RootOf(const QelDisplayList* displayList) {
    return displayList ? displayList->rootNode : nullptr;
}

} // namespace

uint32_t QelDLGetNodeRenderFlags(const QelDLNode* node) {
    QEL_ASSERT(node, "There is no display list node");
    if (!node) return 0;
    if (IsHidden(*node)) return QEL_DL_HIDDEN;

    QelDLShadowSettings settings;
    if (!GetShadowSettings(*node, &settings)) return 0;
    uint32_t flags = 0;
    if (settings.castShadows && settings.opacity > 0) flags |= QEL_DL_CASTS_SHADOWS;
    if (settings.receiveShadows) flags |= QEL_DL_RECEIVES_SHADOWS;
    if (settings.shadowCatcher) {
        if (settings.receiveShadows) {
            flags |= QEL_DL_CATCHES_SHADOWS;
        } else if (flags & QEL_DL_CASTS_SHADOWS) {
            flags |= QEL_DL_CATCHER_CASTS_SHADOWS;
        }
    }
    return flags;
}

bool QelDLIsNodeVisible(const QelDLNode* node) {
    if (!node) return true;
    QelDLShadowSettings shadows;
    return !IsHidden(*node) && !(GetShadowSettings(*node, &shadows) && shadows.shadowCatcher);
}

bool QelDLIsMeshFaceVisible(const QelMesh& mesh, int32_t face, const QelDLNode* node) {
    if (!QEL_ASSERT(face >= 0 && face < mesh.faces, "The mesh has no such face", face))
        return false;
    if (!mesh.face) return false; // counted, but not delivered
    const QelDLVisibility* visibility = node ? VisibilityOf(*node) : nullptr;
    if (visibility && visibility->kind == QelDLFaceVisibility && visibility->hiddenFaces)
        return QelTestBit(face, visibility->hiddenFaces);
    return mesh.face[face].flags & kQelFaceShown;
}

QelMesh* QelDLGetVisibleGroundPlaneMesh(const QelDisplayList* displayList) try {
    for (const QelDLNode* node : QelDLWalk(RootOf(displayList))) {
        QelMesh* mesh = QelDLMeshOf(*node);
        if (!mesh || mesh->meshKind != kQelMeshGroundPlane) continue;
        const QelDLVisibility* visibility = VisibilityOf(*node);
        const bool isVisible = visibility ? visibility->visible : !mesh->hidden;
        return isVisible ? mesh : nullptr;
    }
    return nullptr;
} catch (...) {
    QEL_ASSERT(false, "Searching the display list failed");
    return nullptr;
}

QelDLNode* QelDLGetSurroundingsNode(const QelDisplayList* displayList) {
    QelDLNode* found = nullptr;
    for (QelDLNode* node : QelDLWalk(RootOf(displayList)))
        if (IsImageBased(QelDLLightOf(*node))) found = node;
    return found;
}

QelLight* QelDLFindImageBasedLight(const QelDisplayList* displayList) {
    for (const QelDLNode* node : QelDLWalk(RootOf(displayList)))
        if (IsImageBased(QelDLLightOf(*node))) return node->light;
    return nullptr;
}

QelLight* QelDLGetLight(const QelDisplayList* displayList, int32_t index) {
    for (const QelDLNode* node : QelDLWalk(RootOf(displayList))) {
        if (node->nodetype == QelDLLightNode && index-- == 0) return node->light;
    }
    return nullptr;
}
