#include "editing/mesh/QelMeshWalks.h"

#include "scene/mesh/QelMeshArrays.h"

namespace {

// Any longer walk around a vertex or a face would meet an edge twice.
int64_t MostSteps(const QelMesh& mesh) { return 2 * int64_t(mesh.numEdges); }

} // namespace

void QelMeshVertexCirculator::Init(const QelMesh& mesh, uint32_t halfEdge) {
    InitFromHalfEdge(mesh, QelMeshGetHalfEdge(mesh, halfEdge));
}

void QelMeshVertexCirculator::InitFromHalfEdge(const QelMesh& mesh,
                                               const QelMeshHalfEdge* halfEdge) {
    fMesh = &mesh;
    fStart = fCurrent = halfEdge;
    fReversed = false;
    fStepsLeft = MostSteps(mesh);
}

void QelMeshVertexCirculator::Next() {
    if (!fCurrent) return;
    const QelMeshHalfEdge* twin = QelMeshGetTwinHalfEdge(*fMesh, *fCurrent);
    if (fReversed) {
        fCurrent = twin ? QelMeshGetHalfEdge(*fMesh, twin->previous) : nullptr;
    } else if (twin) {
        fCurrent = QelMeshGetHalfEdge(*fMesh, twin->next);
    } else {
        fReversed = true;
        fCurrent = QelMeshGetHalfEdge(*fMesh, fStart->previous);
    }
    if (fCurrent == fStart || --fStepsLeft <= 0) fCurrent = nullptr;
}

const QelMeshHalfEdge* QelMeshVertexCirculator::NextOutgoing() {
    Next();
    if (!fCurrent || !fReversed) return fCurrent;
    const QelMeshHalfEdge* outgoing = QelMeshGetTwinHalfEdge(*fMesh, *fCurrent);
    if (!outgoing) fCurrent = nullptr;
    return outgoing;
}

const QelMeshEdge* QelMeshVertexCirculator::GetEdge() const {
    // Uses the address, which is right even if the host stored a wrong index.
    const auto place = reinterpret_cast<const char*>(fCurrent);
    return fMesh->edge + (place - reinterpret_cast<const char*>(fMesh->edge)) / sizeof(QelMeshEdge);
}

void QelMeshFaceLoop::InitFromFace(const QelMesh& mesh, int32_t face) {
    const QelMeshHalfEdge* first = nullptr;
    if (QelMeshHasFace(mesh, face)) {
        for (const uint32_t halfEdge : mesh.face[face].halfEdgeIndexes) {
            if (!first) first = QelMeshGetHalfEdge(mesh, halfEdge);
        }
    }
    InitFromHalfEdge(mesh, first);
}

void QelMeshFaceLoop::Init(const QelMesh& mesh, uint32_t halfEdge) {
    InitFromHalfEdge(mesh, QelMeshGetHalfEdge(mesh, halfEdge));
}

void QelMeshFaceLoop::InitFromHalfEdge(const QelMesh& mesh, const QelMeshHalfEdge* halfEdge) {
    fMesh = &mesh;
    fStart = fCurrent = halfEdge && !(halfEdge->index & kQelHalfEdgeNoneBit) ? halfEdge : nullptr;
    fStepsLeft = MostSteps(mesh);
}

void QelMeshFaceLoop::Next() {
    if (!fCurrent) return;
    fCurrent = QelMeshGetHalfEdge(*fMesh, fCurrent->next);
    if (fCurrent == fStart || --fStepsLeft <= 0) fCurrent = nullptr;
}

void QelMeshHalfEdgeIterator::Init(const QelMesh& mesh) {
    fMesh = &mesh;
    fCurrent = mesh.edge && mesh.numEdges > 0 ? 0 : kQelNoHalfEdge;
    SkipAbsentSides();
}

void QelMeshHalfEdgeIterator::Next() {
    Advance();
    SkipAbsentSides();
}

void QelMeshHalfEdgeIterator::Advance() {
    if (IsDone()) return;
    const uint32_t number = fCurrent & kQelHalfEdgeNumberMask;
    if (!(fCurrent & kQelHalfEdgeSideBit)) {
        fCurrent |= kQelHalfEdgeSideBit;
    } else {
        fCurrent = number + 1 < uint32_t(fMesh->numEdges) ? number + 1 : kQelNoHalfEdge;
    }
}

void QelMeshHalfEdgeIterator::SkipAbsentSides() {
    while (!IsDone() && !QelMeshGetHalfEdge(*fMesh, fCurrent))
        Advance();
}
