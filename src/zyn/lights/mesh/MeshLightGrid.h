#pragma once

#include <atomic>
#include <memory>
#include <mutex>

#include "zyn/core/memory/Array1D.h"
#include "zyn/lights/mesh/MeshLightTree.h"
#include "zyn/math/BBox.h"

namespace ZYN {

// Estimates the importance of each branch of a mesh light's tree, and picks triangles by it. The
// scene is divided into cells. The first render thread that needs a cell evaluates the tree for it;
// others that need the same light wait.
class MeshLightGrid {
public:
    explicit MeshLightGrid(const MeshLightTree& tree) : mTree(tree) { setGridResolution(1, 1, 1); }

    // Between renders. The grid drops its estimates when its tree or its size changes.
    void setSceneBounds(const BBox& bounds) { mSceneBounds = bounds; }
    void setGridResolution(int32_t nx, int32_t ny, int32_t nz);
    bool resetGrid(); // false without memory; a grid without triangles needs none

    // The triangle for a sample coordinate, chosen by its share of the light. Null if nothing gives
    // light. *u becomes the coordinate within the triangle's share, so that uniform samples of the
    // light are uniform on each triangle.
    const MeshLightNode* chooseTriangle(const float4& position, RenderContext& context, float* u,
                                        float* probability) const;

    // Whether a triangle may be so near that it covers more of the hemisphere than its share of the
    // light. Then chooseTriangle returns it too rarely.
    bool isNearTriangle(const float4& position, RenderContext& context) const;

    // The probability that chooseTriangle returns that triangle.
    float getProbability(const MeshLightNode& triangle, const float4& position,
                         RenderContext& context) const;

private:
    struct Importance {
        float mfEnergy;      // of all triangles in the branch
        float mfProbability; // to get to the branch from the root
    };
    struct Cell {
        std::atomic<bool> mbEvaluated = false;
        Array1D<Importance> mBranches; // has its memory before a render starts
        BBox mNearTriangles;           // outside of it no triangle is near
    };

    int32_t getBaseCell(const float4& position) const;
    const Cell& getGridSlot(const float4& position, RenderContext& context) const;
    float evaluateEnergy(int32_t branch, RenderContext& context, Cell* cell) const;
    void spreadProbability(int32_t branch, float probability, Cell* cell) const;
    void extendNear(const MeshLightNode& triangle, float probability, Cell* cell) const;

    const MeshLightTree& mTree;
    BBox mSceneBounds;
    int32_t mGridResolution[3];
    std::unique_ptr<Cell[]> mCells; // null while there are no triangles
    mutable std::atomic<bool> mbReportedOutside = false;

    // Taken before any lock of the textures, which the evaluation reads.
    mutable std::mutex mGridLock;
};

} // namespace ZYN
