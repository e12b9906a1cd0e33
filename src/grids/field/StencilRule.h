// Computes the stencils of CellStencils.h.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <vector>

namespace GRZ {

// A weighted sum of cells and children, by stencil entry. Weights are integers in units of 1 /
// kWeightUnit, so that equal sums compare equal.
constexpr int kWeightUnit = 62208; // 2^8 * 3^5
using StencilTerms = std::map<uint8_t, int>;

// A place in the dual cell, in quarters: 0, 1, 3 or 4 on each axis.
using CellPlace = std::array<int, 3>;

class StencilRule {
public:
    // Bit k of the code: cell k is subdivided.
    explicit StencilRule(uint8_t code) : fCode(code) {}

    // Where the axis is cut, including both ends.
    std::vector<int> Positions(int axis) const { return Positions({}, axis); }

    // The value at a corner of the boxes; none at the centre of a subdivided cell.
    std::optional<StencilTerms> ValueAt(const CellPlace& place) const;

private:
    using Sum = std::map<uint8_t, double>;

    // The dual cell, a face or an edge of it, given by the sides of the fixed axes.
    using Element = std::array<std::optional<bool>, 3>;

    bool IsSubdivided(int cell) const { return fCode >> cell & 1; }
    std::vector<int> Positions(const Element& element, int axis) const;
    std::optional<int> FineBoxAt(const CellPlace& place) const;
    bool IsInner(const Element& element, const CellPlace& place) const;

    std::optional<Sum> Value(const Element& element, const CellPlace& place) const;
    std::optional<Sum> ComputeValue(const Element& element, const CellPlace& place) const;
    std::optional<Sum> LatticeValue(const Element& element, const CellPlace& place) const;
    std::optional<Sum> InnerValue(const Element& element, const CellPlace& place) const;
    static Sum ChildrenAt(int cell, const CellPlace& place);

    uint8_t fCode;
    mutable std::map<std::pair<Element, CellPlace>, std::optional<Sum>> fKnown;
};

} // namespace GRZ
