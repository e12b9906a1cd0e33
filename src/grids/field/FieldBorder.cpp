#include "grids/field/FieldBorder.h"

#include "grids/field/FieldEvaluation.h"

namespace GRZ {

namespace {

// Computes the value of a border leaf. `inward` is the direction of the interior.
using BorderRule = float (*)(const TreeArray3D& grid, const float* values, TreeNodeId leaf,
                             uint32_t inward, float slope);

float ConstantValue(const TreeArray3D& grid, const float* values, TreeNodeId leaf, uint32_t inward,
                    float) {
    const TreeNodeId next = grid.FaceNeighbour(leaf, inward);
    return grid.IsLeaf(next) ? values[next] : MeanOnFace(grid, values, next, inward ^ 1);
}

float LinearValue(const TreeArray3D& grid, const float* values, TreeNodeId leaf, uint32_t inward,
                  float slope) {
    const TreeNodeId next = grid.FaceNeighbour(leaf, inward);
    if (grid.IsLeaf(next)) {
        const float growth = FieldDifference(grid, values, next, inward);
        return values[next] - slope * (inward % 2 ? growth : -growth);
    }
    // The two layers of children are half a cell apart, and the near one is 0.75 cells away.
    const float near = MeanOnFace(grid, values, next, inward ^ 1);
    return near + slope * 1.5f * (near - MeanOnFace(grid, values, next, inward));
}

// Fills all leaves below a border cell, starting at the interior, since each layer reads the one
// before.
struct BorderFill {
    const TreeArray3D& grid;
    float* values;
    BorderRule rule;
    float slope;

    void Fill(TreeNodeId node, uint32_t inward) const {
        if (grid.IsLeaf(node)) {
            values[node] = rule(grid, values, node, inward, slope);
            return;
        }
        const uint32_t axis = inward / 2;
        for (const uint32_t side : {inward % 2, 1 - inward % 2})
            for (uint32_t child = 0; child < 8; ++child)
                if ((child >> axis & 1) == side) Fill(grid.ChildOf(node, child), inward);
    }

    // The ring's layers below and above one column of cells along the axis.
    void FillColumn(std::array<int32_t, 3> cell, int axis) const {
        const RootGridRecord& root = grid.GetRootGrid();
        const int32_t count = int32_t(root.rootCells[axis]), width = int32_t(root.border[axis]);
        const auto fill = [&](int32_t at, uint32_t inward) {
            cell[axis] = at;
            Fill(root.RootCellId(cell[0], cell[1], cell[2]), inward);
        };
        for (int32_t layer = 1; layer <= width; ++layer)
            fill(-layer, uint32_t(2 * axis + 1));
        for (int32_t layer = 0; layer < width; ++layer)
            fill(count + layer, uint32_t(2 * axis));
    }

    // Along z over the interior, then along y and x, including what was filled before.
    void FillAll() const {
        const RootGridRecord& root = grid.GetRootGrid();
        const auto interior = [&](int axis) { return int32_t(root.rootCells[axis]); };
        const auto border = [&](int axis) { return int32_t(root.border[axis]); };
        for (int32_t y = 0; y < interior(1); ++y)
            for (int32_t x = 0; x < interior(0); ++x)
                FillColumn({x, y, 0}, 2);
        for (int32_t z = -border(2); z < interior(2) + border(2); ++z)
            for (int32_t x = 0; x < interior(0); ++x)
                FillColumn({x, 0, z}, 1);
        for (int32_t z = -border(2); z < interior(2) + border(2); ++z)
            for (int32_t y = -border(1); y < interior(1) + border(1); ++y)
                FillColumn({0, y, z}, 0);
    }
};

} // namespace

void ExtendFieldBorderConstant(const TreeArray3D& grid, float* values) {
    BorderFill{grid, values, ConstantValue, 0}.FillAll();
}

void ExtendFieldBorderLinear(const TreeArray3D& grid, float* values, float slope) {
    BorderFill{grid, values, LinearValue, slope}.FillAll();
}

} // namespace GRZ
