#include "scene/mesh/QelMeshEdges.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <bit>
#include <new>
#include <vector>

#include "math/QelVector.h"
#include "records/engine/QelErrorCode.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

constexpr uint32_t kNone = 0xFFFFFFFF;

// Numbers the edges in the order of the faces, and finds the second side of each.
class EdgePairing {
public:
    static constexpr int32_t kNoFace = -1;

    explicit EdgePairing(int32_t faces) {
        // A closed mesh has three edges for every two faces, and most find their second side soon.
        fBuckets.resize(std::bit_ceil(size_t(faces)), kNone);
        fEdges.reserve(size_t(faces) / 16 * 25 + 16);
    }

    // The half-edge index of a face's side from one position to another.
    uint32_t Add(uint32_t from, uint32_t to, int32_t face) {
        uint32_t* link = &fBuckets[BucketOf(from, to)];
        while (*link != kNone) {
            Edge& edge = fEdges[*link];
            if (edge.from == to && edge.to == from) {
                const uint32_t number = *link;
                if (edge.last != number) fEdges[edge.next].last = edge.last;
                *link = edge.next;
                edge = {0, 0, kNone, {uint32_t(face)}};
                return number | kQelHalfEdgeSideBit;
            }
            // Open edges between two points all run the same way, so none of the others matches.
            // Thousands of faces may lie in one place.
            if (edge.from == from && edge.to == to) {
                link = &fEdges[edge.last].next;
                edge.last = Count();
                break;
            }
            link = &edge.next;
        }
        const uint32_t next = *link;
        *link = Count();
        fEdges.push_back({from, to, next, {Count()}});
        return Count() - 1;
    }

    uint32_t Count() const { return uint32_t(fEdges.size()); }

    // The face along side 1, or kNoFace at a border.
    int32_t SecondFace(uint32_t edge) const {
        const Edge& found = fEdges[edge];
        return found.from == found.to ? int32_t(found.secondFace) : kNoFace;
    }

private:
    struct Edge {
        uint32_t from, to, next; // from and to are equal once both sides are found
        union {
            uint32_t last; // of the open edges between the same points, if this is the first
            uint32_t secondFace;
        };
    };

    // The same bucket for both directions. Vertices with similar numbers share nearby buckets,
    // which is good for the cache. The factor separates the edges of a large fan or ribbon.
    size_t BucketOf(uint32_t from, uint32_t to) const {
        const uint32_t low = std::min(from, to), high = std::max(from, to);
        return (low + (high - low) * 0x9E3779B3u) & (fBuckets.size() - 1);
    }

    std::vector<uint32_t> fBuckets;
    std::vector<Edge> fEdges;
};

// Two corners are the same point of the surface if their ids are equal.
uint32_t PositionId(const QelMesh& mesh, uint32_t vertex) {
    return mesh.positionIDs && QelMeshHasVertex(mesh, vertex) ? mesh.positionIDs[vertex] : vertex;
}

void AddSides(QelMesh* mesh, int32_t faceIndex, EdgePairing* pairing) {
    QelMeshFace& face = mesh->face[faceIndex];
    std::fill_n(face.halfEdgeIndexes, 3, kQelNoHalfEdge);
    if (face.numPoints != 3 || !face.points) return;
    uint32_t ids[3];
    for (int i = 0; i < 3; ++i)
        ids[i] = PositionId(*mesh, face.points[i]);
    if (ids[0] == ids[1] || ids[1] == ids[2] || ids[2] == ids[0]) return;
    for (int i = 0; i < 3; ++i)
        face.halfEdgeIndexes[i] = pairing->Add(ids[i], ids[(i + 1) % 3], faceIndex);
}

QelMeshHalfEdge MakeHalfEdge(const QelMesh& mesh, int32_t faceIndex, uint32_t halfEdge) {
    const QelMeshFace& face = mesh.face[faceIndex];
    const uint32_t* sides = face.halfEdgeIndexes;
    const int start = int(std::find(sides, sides + 2, halfEdge) - sides);
    const int next = (start + 1) % 3, previous = (start + 2) % 3;
    return {halfEdge,          1,         {},          face.points[start],
            face.points[next], faceIndex, sides[next], sides[previous]};
}

float CreaseCosineOf(const QelMesh& mesh, const QelMeshEdge& edge) {
    return Dot(mesh.face[edge.side[1].face].faceNormal, mesh.face[edge.side[0].face].faceNormal);
}

// Creates the edges that this face is the first to use.
void MakeEdges(const QelMesh& mesh, int32_t face, const EdgePairing& pairing) {
    for (const uint32_t number : mesh.face[face].halfEdgeIndexes) {
        if (number & (kQelHalfEdgeSideBit | kQelHalfEdgeNoneBit)) continue;
        QelMeshEdge edge = {};
        edge.side[0] = MakeHalfEdge(mesh, face, number);
        const int32_t second = pairing.SecondFace(number);
        if (second != EdgePairing::kNoFace) {
            edge.side[1] = MakeHalfEdge(mesh, second, number | kQelHalfEdgeSideBit);
            edge.creaseCosine = CreaseCosineOf(mesh, edge);
        }
        mesh.edge[number] = edge;
    }
}

const QelVector2* TexCoordAt(const QelMesh& mesh, const QelMeshFace& face, int corner) {
    if (!face.textures || corner >= face.numPoints) return nullptr;
    const uint32_t index = face.textures[corner];
    return index < uint32_t(mesh.textures) ? &mesh.texture[index] : nullptr;
}

// The texture coordinates at both ends of a half-edge.
struct TexturedSide {
    const QelVector2* start = nullptr;
    const QelVector2* end = nullptr;
};

TexturedSide FindTexturedSide(const QelMesh& mesh, const QelMeshHalfEdge& halfEdge,
                              uint32_t edgeNumber) {
    if (halfEdge.face < 0 || halfEdge.face >= mesh.faces) return {};
    const QelMeshFace& face = mesh.face[halfEdge.face];
    for (int i = 0; i < 3; ++i) {
        if ((face.halfEdgeIndexes[i] & kQelHalfEdgeNumberMask) == edgeNumber)
            return {TexCoordAt(mesh, face, i), TexCoordAt(mesh, face, (i + 1) % 3)};
    }
    return {};
}

bool IsSame(const QelVector2* a, const QelVector2* b) {
    return a && b && a->x == b->x && a->y == b->y;
}

bool IsSeam(const QelMesh& mesh, uint32_t edgeNumber) {
    const QelMeshEdge& edge = mesh.edge[edgeNumber];
    if (QelMeshEdgeHalfCount(edge) < 2) return true;
    const TexturedSide first = FindTexturedSide(mesh, edge.side[0], edgeNumber);
    const TexturedSide second = FindTexturedSide(mesh, edge.side[1], edgeNumber);
    return !IsSame(first.start, second.end) || !IsSame(first.end, second.start);
}

} // namespace

void QelBuildMeshEdges(QelMesh* mesh) try {
    QelMeshReleaseEdges(mesh);
    if (!mesh->face || mesh->faces < 1) return;
    EdgePairing pairing(mesh->faces);
    for (int32_t i = 0; i < mesh->faces; ++i)
        AddSides(mesh, i, &pairing);
    if (!pairing.Count()) return;
    if (pairing.Count() >= kQelHalfEdgeNoneBit) throw qel_exception(QEL_ERROR_BAD_DATA);
    mesh->edge = QelAllocateArray<QelMeshEdge>(pairing.Count());
    mesh->numEdges = int32_t(pairing.Count());
    tbb::parallel_for(0, mesh->faces, [&](int32_t face) { MakeEdges(*mesh, face, pairing); });
} catch (const std::bad_alloc&) {
    QelMeshReleaseEdges(mesh);
    QelThrowMemoryError();
} catch (...) {
    QelMeshReleaseEdges(mesh);
    throw;
}

void QelMeshFlagUVSeamEdges(QelMesh* mesh) {
    // Merging the mesh's streams drops the host's edges.
    if (!mesh->edgesSupplied || !mesh->edge) QelBuildMeshEdges(mesh);
    QelMeshMarkUVSeams(mesh);
}

void QelMeshMarkUVSeams(QelMesh* mesh) {
    if (!mesh->edge || !mesh->face || !mesh->texture || mesh->textures < 1) return;
    tbb::parallel_for(0, mesh->numEdges,
                      [&](int32_t i) { mesh->edge[i].uvSeam = IsSeam(*mesh, uint32_t(i)); });
}

void QelMeshMeasureCreases(QelMesh* mesh) {
    for (int32_t i = 0; mesh->edge && i < mesh->numEdges; ++i) {
        QelMeshEdge& edge = mesh->edge[i];
        if (QelMeshEdgeHalfCount(edge) == 2 && QelMeshHasFace(*mesh, edge.side[0].face) &&
            QelMeshHasFace(*mesh, edge.side[1].face))
            edge.creaseCosine = CreaseCosineOf(*mesh, edge);
    }
}

const QelMeshHalfEdge* QelMeshGetHalfEdge(const QelMesh& mesh, uint32_t halfEdge) {
    const uint32_t number = halfEdge & kQelHalfEdgeNumberMask;
    if (!mesh.edge || mesh.numEdges < 1 || (halfEdge & kQelHalfEdgeNoneBit) ||
        number >= uint32_t(mesh.numEdges))
        return nullptr;
    const QelMeshHalfEdge& side = mesh.edge[number].side[halfEdge >> 31];
    return side.present ? &side : nullptr;
}

const QelMeshHalfEdge* QelMeshGetOppositeHalfEdge(const QelMesh& mesh, uint32_t halfEdge) {
    return QelMeshGetHalfEdge(mesh, halfEdge ^ kQelHalfEdgeSideBit);
}

const QelMeshHalfEdge* QelMeshGetTwinHalfEdge(const QelMesh& mesh,
                                              const QelMeshHalfEdge& halfEdge) {
    return QelMeshGetOppositeHalfEdge(mesh, halfEdge.index);
}
