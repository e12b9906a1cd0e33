// Walks over the edges of a mesh: around a vertex, around a face, over all of them. Each starts
// with one of its Init functions. Damaged edges end a walk; none runs for ever.
#pragma once

#include "scene/mesh/QelMeshEdges.h"

// The half-edges around a vertex, starting with one that leaves it:
//
//     QelMeshVertexCirculator around;
//     for (around.Init(mesh, face.halfEdgeIndexes[0]); !around.IsDone(); around.Next()) ...
//
// At a border the walk goes on from the start the other way round, now over the half-edges that
// arrive at the vertex. So it meets every edge of the vertex once.
class QelMeshVertexCirculator {
public:
    void Init(const QelMesh& mesh, uint32_t halfEdge);
    void InitFromHalfEdge(const QelMesh& mesh, const QelMeshHalfEdge* halfEdge);

    void Next();
    // The same, and returns the half-edge that leaves the vertex; null at the end, which comes one
    // edge earlier at a border: no half-edge leaves along the last one.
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
    // From the face's first side that has an edge.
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
