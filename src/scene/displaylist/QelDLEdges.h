// Which edges of a mesh a wireframe draws: silhouettes, creases and borders, as seen by one eye.
#pragma once

#include "math/float4.h"

class QelSkinTransformer;
struct QelDLNode;
struct QelMesh;
struct QelMeshEdge;

// How edges are looked at and chosen.
struct QelEdgeView {
    // In the mesh's space: the eye's place with w = 1, or without perspective the direction towards
    // the eye with w = 0.
    float4 eye;
    // Edges where the faces turn by at least as many degrees are drawn too. 0 draws every edge, a
    // negative angle silhouettes and borders alone.
    float creaseAngle = 0;
    int materialFilter = -1; // only edges at faces of this material; -1: all
};

// An edge is only seen at a face that is shown. `node` and `pose` may be null.
bool QelDLIsEdgeVisible(const QelMesh& mesh, const QelMeshEdge& edge, const QelEdgeView& view,
                        const QelDLNode* node, const QelSkinTransformer* pose);
