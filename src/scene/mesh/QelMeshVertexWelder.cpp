#include "scene/mesh/QelMeshVertexWelder.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <unordered_map>
#include <vector>

#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshBounds.h"

namespace {

// Cells of twice the radius, found by a hash of their place. Different cells may share a hash: the
// distance decides.
class CellMap {
public:
    explicit CellMap(double radius) : fRadius(radius) {}

    void Add(const QelVector3& p, uint32_t vertex) {
        fCells.emplace(Hash(Cell(p.x), Cell(p.y), Cell(p.z)), vertex);
    }

    // Calls visit(vertex) for all that may lie within the radius.
    template <class Visit>
    void ForEachNear(const QelVector3& p, const Visit& visit) const {
        for (double x = Cell(p.x - fRadius); x <= Cell(p.x + fRadius); ++x)
            for (double y = Cell(p.y - fRadius); y <= Cell(p.y + fRadius); ++y)
                for (double z = Cell(p.z - fRadius); z <= Cell(p.z + fRadius); ++z) {
                    const auto [begin, end] = fCells.equal_range(Hash(x, y, z));
                    for (auto cell = begin; cell != end; ++cell)
                        visit(cell->second);
                }
    }

private:
    double Cell(double value) const { return std::floor(value / (2 * fRadius)); }
    static uint64_t Hash(double x, double y, double z) {
        return uint64_t(int64_t(x)) * 73856093 ^ uint64_t(int64_t(y)) * 19349663 ^
               uint64_t(int64_t(z)) * 83492791;
    }

    double fRadius;
    std::unordered_multimap<uint64_t, uint32_t> fCells;
};

bool IsFinite(const QelVector3& p) {
    return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z);
}

double DistanceSquared(const QelVector3& a, const QelVector3& b) {
    const double x = double(a.x) - b.x, y = double(a.y) - b.y, z = double(a.z) - b.z;
    return x * x + y * y + z * z;
}

} // namespace

bool QelMeshVertexWelder::Weld(QelMesh* mesh) {
    fMesh = mesh;
    QelMeshComputeBoundingBox(mesh);
    if (!mesh->vertex || mesh->vertices < 1) return true;

    std::vector<uint32_t> remap(mesh->vertices);
    std::iota(remap.begin(), remap.end(), 0);
    CellMap representatives(fRadius);
    bool hasWelded = false;
    for (uint32_t i = 0; i < remap.size(); ++i) {
        const QelVector3& p = mesh->vertex[i];
        if (!IsFinite(p)) continue;
        representatives.ForEachNear(p, [&](uint32_t other) {
            if (DistanceSquared(p, mesh->vertex[other]) <= fRadius * fRadius)
                remap[i] = std::min(remap[i], other);
        });
        if (remap[i] == i) {
            representatives.Add(p, i);
        } else {
            hasWelded = true;
        }
    }
    if (!hasWelded) return true;
    if (!mesh->positionIDs) mesh->positionIDs = QelTryAllocateArray<uint32_t>(mesh->vertices);
    if (!mesh->positionIDs) return false;
    std::copy(remap.begin(), remap.end(), mesh->positionIDs);
    return true;
}
