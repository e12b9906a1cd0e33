// Walks over the edges of a mesh: around a vertex, around a face, or over all of them. Start with
// one of the Init functions. Damaged edges end a walk, so it never loops.
#pragma once

#include "scene/mesh/QelMeshEdges.h"

// The half-edges around a vertex, starting with an outgoing one:
//
//     QelMeshVertexCirculator around;
//     for (around.Init(mesh, face.halfEdgeIndexes[0]); !around.IsDone(); around.Next()) ...
//
// At a border the walk continues from the start in the other direction, now over incoming
// half-edges. So it visits every edge of the vertex once.
class QelMeshVertexCirculator {
public:
    void Init(const QelMesh& mesh, uint32_t halfEdge);
    void InitFromHalfEdge(const QelMesh& mesh, const QelMeshHalfEdge* halfEdge);

    void Next();
    // The same, but returns the outgoing half-edge. Null at the end, which at a border is one edge
    // earlier, since the last edge has no outgoing half-edge.
    const QelMeshHalfEdge* NextOutgoing();

    bool IsDone() const { return !fCurrent; }

    // Valid until the walk is done.
    const QelMeshHalfEdge* Current() const { return fCurrent; }
    const QelMeshEdge* GetEdge() const;
    uint32_t GetNeighborVertex() const {
        return fReversed ? fCurrent->startVertex : fCurrent->endVertex;
    }

private:
    const QelMesh* fMesh = nullptr;
    const QelMeshHalfEdge* fStart = nullptr;
    const QelMeshHalfEdge* fCurrent = nullptr;
    bool fReversed = false;
    int64_t fStepsLeft = 0;
};

// The sides of one face.
class QelMeshFaceLoop {
public:
    // Starts at the face's first side that has an edge.
    void InitFromFace(const QelMesh& mesh, int32_t face);
    void Init(const QelMesh& mesh, uint32_t halfEdge);
    void InitFromHalfEdge(const QelMesh& mesh, const QelMeshHalfEdge* halfEdge);

    void Next();
    bool IsDone() const { return !fCurrent; }
    const QelMeshHalfEdge* Current() const { return fCurrent; }

private:
    const QelMesh* fMesh = nullptr;
    const QelMeshHalfEdge* fStart = nullptr;
    const QelMeshHalfEdge* fCurrent = nullptr;
    int64_t fStepsLeft = 0;
};

// All half-edges, edge by edge.
class QelMeshHalfEdgeIterator {
public:
    void Init(const QelMesh& mesh);
    void Next();
    bool IsDone() const { return (fCurrent & kQelHalfEdgeNumberMask) == kQelNoHalfEdge; }
    uint32_t Current() const { return fCurrent; }

private:
    void Advance();
    void SkipAbsentSides();

    const QelMesh* fMesh = nullptr;
    uint32_t fCurrent = kQelNoHalfEdge;
};
