// Selects the edges of a mesh for a wireframe: silhouettes, creases and borders, as seen by one
// eye.
#pragma once

#include <cstdint>

#include "math/float4.h"

class QelSkinTransformer;
struct QelDLNode;
struct QelMesh;
struct QelMeshEdge;

// The view of the edges, and which of them to draw.
struct QelEdgeView {
    // In the mesh's space: the eye's position with w = 1, or without perspective the direction
    // towards the eye with w = 0.
    float4 eye;
    // Also draws edges between faces that meet at this many degrees or more. 0 draws every edge, a
    // negative angle only silhouettes and borders.
    float creaseAngle = 0;
    int materialFilter = -1; // only edges at faces of this material; -1: all
};

// Whether lines in that style are the outlines of all faces, not only edges that stand out.
bool QelDLOutlinesFaces(uint64_t edgeStyle, float creaseAngle);

// An edge is only visible next to a visible face. `node` and `pose` may be null.
bool QelDLIsEdgeVisible(const QelMesh& mesh, const QelMeshEdge& edge, const QelEdgeView& view,
                        const QelDLNode* node, const QelSkinTransformer* pose);
