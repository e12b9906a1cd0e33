#include "zyn/lights/mesh/MeshLightGrid.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <utility>

#include "zyn/core/Random.h"
#include "zyn/core/Trace.h"

namespace ZYN {
namespace {

constexpr float kLeastProbability = 1e-12f; // it is divided by

// The mean over a triangle, from strata * strata evenly distributed places.
float4 averageEmission(const MeshLightNode& triangle, int strata, RenderContext& context) {
    constexpr float kFootprint = 0.1f;
    float4 sum(0.0f);
    for (int a = 0; a < strata; ++a) {
        for (int b = 0; b < strata; ++b) {
            const float fromFirst = std::sqrt((b + RandomUnit()) / strata);
            const float second = (a + RandomUnit()) / strata * fromFirst;
            sum += triangle.getEmission({1 - fromFirst, second}, kFootprint, float4(0.0f), context);
        }
    }
    return sum * (1.0f / (strata * strata));
}

// All render threads wait for this. A single triangle of a large model matters little, and a rough
// estimate is enough to choose one.
int chooseStrata(int32_t triangles) {
    constexpr float kMostPlaces = 1e6f;
    return std::clamp(static_cast<int>(std::sqrt(kMostPlaces / triangles)), 2, 10);
}

} // namespace

void MeshLightGrid::setGridResolution(int32_t nx, int32_t ny, int32_t nz) {
    const int32_t resolution[3] = {nx, ny, nz};
    std::copy_n(resolution, 3, mGridResolution);
    resetGrid();
}

bool MeshLightGrid::resetGrid() {
    mbReportedOutside = false;
    mCells = nullptr;
    if (mTree.isEmpty()) return true;
    const size_t count = size_t(mGridResolution[0]) * mGridResolution[1] * mGridResolution[2];
    std::unique_ptr<Cell[]> cells(new (std::nothrow) Cell[count]);
    if (!cells) return false;
    for (size_t i = 0; i < count; ++i)
        if (!cells[i].mBranches.resize(mTree.getBranchCount(), false)) return false;
    mCells = std::move(cells);
    return true;
}

int32_t MeshLightGrid::getBaseCell(const float4& position) const {
    const float4 &low = mSceneBounds.mvMin, &high = mSceneBounds.mvMax;
    const __m128 within = _mm_and_ps(_mm_cmpge_ps(position, low), _mm_cmple_ps(position, high));
    if ((_mm_movemask_ps(within) & 7) != 7) {
        // Report it once: every sample of such a point comes here.
        if (!mbReportedOutside.exchange(true))
            ZYN_QEL_ASSERT(false, "The point is outside the scene's box");
        return 0;
    }
    // A point at the upper end belongs to the last cell. A flat scene has one layer.
    const float4 share = (position - low) / Max(high - low, float4(FLT_MIN));
    int32_t cell = 0;
    for (int axis = 2; axis >= 0; --axis) {
        const int32_t count = mGridResolution[axis];
        cell = cell * count + std::min(static_cast<int32_t>(share[axis] * count), count - 1);
    }
    return cell;
}

const MeshLightGrid::Cell& MeshLightGrid::getGridSlot(const float4& position,
                                                      RenderContext& context) const {
    Cell& cell = mCells[getBaseCell(position)];
    if (cell.mbEvaluated.load(std::memory_order_acquire)) return cell;

    const std::lock_guard lock(mGridLock);
    if (!cell.mbEvaluated.load(std::memory_order_relaxed)) {
        evaluateEnergy(MeshLightTree::kRoot, context, &cell);
        spreadProbability(MeshLightTree::kRoot, 1, &cell);
    }
    cell.mbEvaluated.store(true, std::memory_order_release);
    return cell;
}

float MeshLightGrid::evaluateEnergy(int32_t branch, RenderContext& context, Cell* cell) const {
    float energy;
    if (mTree.isLeaf(branch)) {
        const MeshLightNode& triangle = mTree.getTriangle(branch);
        const float4 emission =
            averageEmission(triangle, chooseStrata(mTree.getTriangleCount()), context);
        energy = (0.5f * emission.x + emission.y + 0.5f * emission.z) * 2 * triangle.getArea();
        if (!std::isfinite(energy)) energy = 0; // one broken vertex must not put out all others
    } else {
        energy = evaluateEnergy(2 * branch + 1, context, cell);
        energy += evaluateEnergy(2 * branch + 2, context, cell);
    }
    cell->mBranches[branch].mfEnergy = energy;
    return energy;
}

void MeshLightGrid::spreadProbability(int32_t branch, float probability, Cell* cell) const {
    cell->mBranches[branch].mfProbability = probability;
    if (mTree.isLeaf(branch)) {
        extendNear(mTree.getTriangle(branch), std::max(probability, kLeastProbability), cell);
        return;
    }
    const float left = cell->mBranches[2 * branch + 1].mfEnergy;
    const float right = cell->mBranches[2 * branch + 2].mfEnergy;
    const bool glows = left + right > 0; // nobody draws a triangle from a dark branch
    spreadProbability(2 * branch + 1, glows ? left / (left + right) * probability : 0, cell);
    spreadProbability(2 * branch + 2, glows ? right / (left + right) * probability : 0, cell);
}

// At the distance d, a triangle covers at most its area / (2 pi d^2) of the hemisphere.
void MeshLightGrid::extendNear(const MeshLightNode& triangle, float probability, Cell* cell) const {
    constexpr float kOften = 0.4f; // the halves of a panel need no help at any distance
    if (probability > kOften) return;
    const float4 reach(std::sqrt(triangle.getArea() / (2 * kPi * probability)));
    const BBox box = triangle.getBox();
    cell->mNearTriangles.extend(BBox{box.mvMin - reach, box.mvMax + reach});
}

bool MeshLightGrid::isNearTriangle(const float4& position, RenderContext& context) const {
    return mCells &&
           BBox{position, position}.isInside(getGridSlot(position, context).mNearTriangles);
}

const MeshLightNode* MeshLightGrid::chooseTriangle(const float4& position, RenderContext& context,
                                                   float* u, float* probability) const {
    if (!mCells) return nullptr;
    const Array1D<Importance>& branches = getGridSlot(position, context).mBranches;

    // The coordinate is a multiple of kStep, which is too coarse for the triangles of a large
    // scene.
    constexpr double kStep = 1.0 / (1 << 24), kBelowOne = 1 - 1e-12;
    double place = *u + RandomUnit() * kStep;
    int32_t branch = MeshLightTree::kRoot;
    while (!mTree.isLeaf(branch)) {
        const double left = branches[2 * branch + 1].mfEnergy;
        const double right = branches[2 * branch + 2].mfEnergy;
        if (left == 0 && right == 0) return nullptr;
        const double leftShare = left / (left + right);
        place = std::min(place, kBelowOne);
        const bool goesLeft = place < leftShare;
        place = goesLeft ? place / leftShare : (place - leftShare) / (1 - leftShare);
        branch = 2 * branch + (goesLeft ? 1 : 2);
    }
    *u = static_cast<float>(place);
    *probability = std::max(branches[branch].mfProbability, kLeastProbability);
    return &mTree.getTriangle(branch);
}

float MeshLightGrid::getProbability(const MeshLightNode& triangle, const float4& position,
                                    RenderContext& context) const {
    if (!mCells) return kLeastProbability;
    return std::max(getGridSlot(position, context).mBranches[triangle.mnLeaf].mfProbability,
                    kLeastProbability);
}

} // namespace ZYN
