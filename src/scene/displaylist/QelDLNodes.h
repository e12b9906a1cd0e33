// The contents of display list nodes, and what their overrides say.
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

// Whether the face is shown: by its bit in the node's override, or else by its own flag. `node` may
// be null.
bool QelDLIsMeshFaceVisible(const QelMesh& mesh, int32_t face, const QelDLNode* node);

// The first ground plane if it is visible, else null.
QelMesh* QelDLGetVisibleGroundPlaneMesh(const QelDisplayList* displayList);

// The node of the light of the surroundings: of several image-based lights the last one counts.
// Null if there is none.
QelDLNode* QelDLGetSurroundingsNode(const QelDisplayList* displayList);

// Null if there is none. Lights are counted from 0.
QelLight* QelDLFindImageBasedLight(const QelDisplayList* displayList);     // the first; for clients
QelLight* QelDLGetLight(const QelDisplayList* displayList, int32_t index); // for clients
