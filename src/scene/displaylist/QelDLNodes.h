// What the nodes of a display list stand for, and what their overrides say.
#pragma once

#include "records/QelDisplayList.h"
#include "records/QelLight.h"
#include "records/QelMesh.h"

// Null unless it is a geometry node with a mesh, or a light node with a light.
inline QelMesh* QelDLMeshOf(const QelDLNode& node) {
    return node.nodetype == QelDLGeometryNode ? node.mesh : nullptr;
}
inline QelLight* QelDLLightOf(const QelDLNode& node) {
    return node.nodetype == QelDLLightNode ? node.light : nullptr;
}

// Null for a ground plane too.
inline QelMesh* QelDLModelOf(const QelDLNode& node) {
    QelMesh* mesh = QelDLMeshOf(node);
    return mesh && mesh->meshKind != kQelMeshGroundPlane ? mesh : nullptr;
}

// The QelDLRenderFlags of a geometry node.
uint32_t QelDLGetNodeRenderFlags(const QelDLNode* node);

// False for a node that is hidden or only catches shadows. True for a null node.
bool QelDLIsNodeVisible(const QelDLNode* node);

// Whether the face is drawn, by the node's bitset or else by the face's own flag. The second name
// is the host's for the same answer: it, too, is TRUE for a face that is shown. `node` may be null.
bool QelDLIsMeshFaceVisible(const QelMesh& mesh, int32_t face, const QelDLNode* node);
inline bool QelDLIsMeshFaceHidden(const QelMesh& mesh, int32_t face, const QelDLNode* node) {
    return QelDLIsMeshFaceVisible(mesh, face, node);
}

// The first ground plane, if it is visible; else null.
QelMesh* QelDLGetVisibleGroundPlaneMesh(const QelDisplayList* displayList);

// Null when there is none. Lights are counted from 0.
QelLight* QelDLFindImageBasedLight(const QelDisplayList* displayList);
QelLight* QelDLGetLight(const QelDisplayList* displayList, int32_t index);
