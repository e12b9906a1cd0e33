// An edge of a triangle mesh with its two sides. Side 1 runs the opposite way, along the other
// face; a border edge only has side 0.
//
// A half-edge index is the edge number, with the side in the top bit.
#pragma once

#include "records/QelTypes.h"

constexpr uint32_t kQelHalfEdgeSideBit = 0x80000000;
constexpr uint32_t kQelHalfEdgeNumberMask = 0x7FFFFFFF;
constexpr uint32_t kQelNoHalfEdge = 0x7FFFFFFF;      // as an edge number: no edge
constexpr uint32_t kQelHalfEdgeNoneBit = 0x40000000; // set in every index that names no edge

struct QelMeshHalfEdge {
    uint32_t index;  // its own
    uint8_t present; // 0: this side doesn't exist
    uint8_t pad5[3];
    uint32_t startVertex;
    uint32_t endVertex;
    int32_t face;
    uint32_t next;     // half-edge index of the next side of the same face
    uint32_t previous; // and of the one before
};

struct QelMeshEdge {
    QelMeshHalfEdge side[2];
    float creaseCosine; // of the angle between the two faces' normals
    uint8_t uvSeam;     // the texture coordinates disagree along the edge, or it is a border
    uint8_t pad61[3];
};

QEL_RECORD_SIZE(QelMeshHalfEdge, 28);
QEL_RECORD_OFFSET(QelMeshHalfEdge, index, 0);
QEL_RECORD_OFFSET(QelMeshHalfEdge, present, 4);
QEL_RECORD_OFFSET(QelMeshHalfEdge, startVertex, 8);
QEL_RECORD_OFFSET(QelMeshHalfEdge, endVertex, 12);
QEL_RECORD_OFFSET(QelMeshHalfEdge, face, 16);
QEL_RECORD_OFFSET(QelMeshHalfEdge, next, 20);
QEL_RECORD_OFFSET(QelMeshHalfEdge, previous, 24);
QEL_RECORD_SIZE(QelMeshEdge, 64);
QEL_RECORD_OFFSET(QelMeshEdge, side, 0);
QEL_RECORD_OFFSET(QelMeshEdge, creaseCosine, 56);
QEL_RECORD_OFFSET(QelMeshEdge, uvSeam, 60);
