#include "editing/mesh/QelMeshVertexWelder.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <vector>

#include "math/QelVector.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshBounds.h"

namespace {

constexpr uint32_t kNone = 0xFFFFFFFF;

// A hash grid of positions to weld to, with so small cells that each holds a handful at most. If
// two cells share a hash, the distances separate their positions.
class PositionGrid {
public:
    PositionGrid(const QelVector3* positions, int count, double radius)
        : fPositions(positions),
          fRadius(radius),
          fCellsPerUnit(1 / (radius * kCellSize)),
          fHashBits(std::bit_width(uint32_t(count)) + 1),
          fFirst(size_t(1) << fHashBits, kNone),
          fNext(count, kNone) {}

    void Add(uint32_t index) {
        const QelVector3& p = fPositions[index];
        uint32_t& first = fFirst[Hash(CellAt(p.x), CellAt(p.y), CellAt(p.z))];
        fNext[index] = first;
        first = index;
    }

    // The lowest index within the radius, or kNone.
    uint32_t Find(const QelVector3& p) const {
        const double low[3] = {CellAt(p.x - fRadius), CellAt(p.y - fRadius), CellAt(p.z - fRadius)};
        const double high[3] = {CellAt(p.x + fRadius), CellAt(p.y + fRadius),
                                CellAt(p.z + fRadius)};
        uint32_t found = kNone;
        for (int i = 0; i < 8; ++i) {
            const bool isNew = (!(i & 1) || high[0] != low[0]) && (!(i & 2) || high[1] != low[1]) &&
                               (!(i & 4) || high[2] != low[2]);
            if (!isNew) continue;
            const uint32_t cell =
                Hash(i & 1 ? high[0] : low[0], i & 2 ? high[1] : low[1], i & 4 ? high[2] : low[2]);
            for (uint32_t j = fFirst[cell]; j != kNone; j = fNext[j]) {
                if (j < found && IsNear(p, fPositions[j])) found = j;
            }
        }
        return found;
    }

private:
    static constexpr double kCellSize = 16; // in radii: seldom does a search touch two cells

    double CellAt(double coordinate) const { return std::floor(coordinate * fCellsPerUnit) + 0.0; }

    uint32_t Hash(double x, double y, double z) const {
        constexpr uint64_t kFactor = 0x9E3779B97F4A7C15;
        uint64_t hash = std::bit_cast<uint64_t>(x) * kFactor;
        hash = (std::rotl(hash, 29) ^ std::bit_cast<uint64_t>(y)) * kFactor;
        hash = (std::rotl(hash, 29) ^ std::bit_cast<uint64_t>(z)) * kFactor;
        return uint32_t(hash >> (64 - fHashBits));
    }

    bool IsNear(const QelVector3& a, const QelVector3& b) const {
        const double x = double(a.x) - b.x, y = double(a.y) - b.y, z = double(a.z) - b.z;
        return x * x + y * y + z * z <= fRadius * fRadius;
    }

    const QelVector3* fPositions;
    const double fRadius;
    const double fCellsPerUnit;
    const int fHashBits;
    std::vector<uint32_t> fFirst; // by hash
    std::vector<uint32_t> fNext;  // by position
};

} // namespace

void QelMeshVertexWelder::Weld(QelMesh* mesh) try {
    QelMeshComputeBoundingBox(mesh);
    if (!mesh->vertex || mesh->vertices < 1) return;
    QelMemoryPtr<uint32_t> ids(QelAllocateArray<uint32_t>(mesh->vertices));

    PositionGrid grid(mesh->vertex, mesh->vertices, kRadius);
    bool hasWelded = false;
    for (uint32_t i = 0; i < uint32_t(mesh->vertices); ++i) {
        ids.get()[i] = i;
        const QelVector3& position = mesh->vertex[i];
        if (!IsFinite(position)) continue;
        const uint32_t same = grid.Find(position);
        if (same == kNone) {
            grid.Add(i);
        } else {
            ids.get()[i] = same;
            hasWelded = true;
        }
    }
    if (!hasWelded) return;
    QelRelease(&mesh->positionIDs);
    mesh->positionIDs = ids.release();
} catch (const std::bad_alloc&) {
    QelThrowMemoryError();
}
