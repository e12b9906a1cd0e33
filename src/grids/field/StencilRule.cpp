/*
 * Derives, for one code of subdivided cells, the cells and children that make up the value at a
 * place in the dual cell. ComputeValue blends between the cuts of an axis, and LatticeValue
 * handles places on the cuts: a cell's centre, the children of a subdivided cell, a smaller
 * element or, failing these, InnerValue. They call each other through Value, which keeps every
 * result, and a missing value is passed up. Places on a face or edge that are not among such
 * children are computed from that face or edge alone, so that neighbouring dual cells agree there.
 */
#include "grids/field/StencilRule.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "grids/tree/TreeArray3D.h"

namespace GRZ {

namespace {

bool SideOf(int cell, int axis) { return cell >> axis & 1; }

// Adds to existing terms, since the same cell may be reached along several axes.
void AddScaled(std::map<uint8_t, double>* sum, const std::map<uint8_t, double>& terms,
               double weight) {
    for (const auto& [entry, share] : terms)
        (*sum)[entry] += weight * share;
}

} // namespace

std::optional<StencilTerms> StencilRule::ValueAt(const CellPlace& place) const {
    const std::optional<Sum> sum = Value({}, place);
    if (!sum) return std::nullopt;
    StencilTerms terms;
    // Rounding removes the noise of the double sums, and terms that round to 0 are dropped, so
    // that they don't make equal stencils differ.
    for (const auto& [entry, weight] : *sum)
        if (const int units = int(std::lround(weight * kWeightUnit))) terms[entry] = units;
    return terms;
}

// Only the element's own cells split it, so that both sides of a face split it alike.
std::vector<int> StencilRule::Positions(const Element& element, int axis) const {
    bool split[2] = {false, false};
    for (int cell = 0; cell < 8; ++cell) {
        bool belongs = IsSubdivided(cell);
        for (int a = 0; a < 3; ++a)
            belongs &= !element[a] || *element[a] == SideOf(cell, a);
        if (belongs) split[SideOf(cell, axis)] = true;
    }
    // Ascending, as the binary search in ComputeValue requires. If only cell 1 is subdivided, x
    // has {0, 3, 4} and y has {0, 1, 4}, but on the face x = 0, y has just {0, 4}.
    std::vector<int> positions = {0};
    if (split[0]) positions.push_back(1);
    if (split[1]) positions.push_back(3);
    positions.push_back(4);
    return positions;
}

// The subdivided cell whose children surround the place.
std::optional<int> StencilRule::FineBoxAt(const CellPlace& place) const {
    // No coordinate is both at most 1 and at least 3, so at most one cell fits and the order of
    // the search doesn't matter.
    for (int cell = 0; cell < 8; ++cell) {
        bool inside = IsSubdivided(cell);
        for (int axis = 0; axis < 3; ++axis)
            inside &= SideOf(cell, axis) ? place[axis] >= 3 : place[axis] <= 1;
        if (inside) return cell;
    }
    return std::nullopt;
}

// Whether a place has to be interpolated by InnerValue. The ends of a free axis are never inner,
// which is what stops the walk there.
bool StencilRule::IsInner(const Element& element, const CellPlace& place) const {
    for (int axis = 0; axis < 3; ++axis)
        if (!element[axis] && place[axis] % 4 == 0) return false;
    return !FineBoxAt(place);
}

std::optional<StencilRule::Sum> StencilRule::Value(const Element& element,
                                                   const CellPlace& place) const {
    // The element is part of the key because the cuts, and with them the blend, depend on it.
    // Missing values are kept too.
    const auto known = fKnown.find({element, place});
    if (known != fKnown.end()) return known->second;
    return fKnown[{element, place}] = ComputeValue(element, place);
}

// Blends the values at the element's own positions.
std::optional<StencilRule::Sum> StencilRule::ComputeValue(const Element& element,
                                                          const CellPlace& place) const {
    for (int axis = 0; axis < 3; ++axis) {
        if (element[axis]) continue;
        const std::vector<int> positions = Positions(element, axis);
        // Always finds something, as the positions end with 4. They start with 0, so a result that
        // differs from the place has a predecessor.
        const auto above = std::lower_bound(positions.begin(), positions.end(), place[axis]);
        if (*above == place[axis]) continue;
        const int upper = *above, lower = *(above - 1);
        CellPlace low = place, high = place;
        low[axis] = lower;
        high[axis] = upper;
        const std::optional<Sum> a = Value(element, low), b = Value(element, high);
        if (!a || !b) return std::nullopt;
        // With cuts at 0, 1 and 4, place 3 lies between 1 and 4 and the upper value gets 2 / 3.
        // Each call settles one axis, and the calls to Value above have settled the others.
        const double share = double(place[axis] - lower) / (upper - lower);
        Sum sum;
        AddScaled(&sum, *a, 1 - share);
        AddScaled(&sum, *b, share);
        return sum;
    }
    return LatticeValue(element, place);
}

std::optional<StencilRule::Sum> StencilRule::LatticeValue(const Element& element,
                                                          const CellPlace& place) const {
    if (std::all_of(place.begin(), place.end(), [](int p) { return p % 4 == 0; })) {
        // The bits of the cell, as each coordinate is 0 or 4: (4, 4, 0) gives 1 + 2 + 0 = 3.
        const int cell = place[0] / 4 + place[1] / 2 + place[2];
        if (IsSubdivided(cell)) return std::nullopt;
        return Sum{{uint8_t(cell), 1.0}};
    }
    if (const std::optional<int> cell = FineBoxAt(place)) return ChildrenAt(*cell, place);

    Element smaller = element;
    for (int axis = 0; axis < 3; ++axis)
        if (!element[axis] && place[axis] % 4 == 0) smaller[axis] = place[axis] == 4;
    if (smaller != element) return Value(smaller, place);
    return InnerValue(element, place);
}

// The mean over the free axes, each interpolated between the nearest places with a value of their
// own.
std::optional<StencilRule::Sum> StencilRule::InnerValue(const Element& element,
                                                        const CellPlace& place) const {
    Sum sum;
    const int freeAxes = int(std::count(element.begin(), element.end(), std::nullopt));
    for (int axis = 0; axis < 3; ++axis) {
        if (element[axis]) continue;
        const std::vector<int> positions = Positions(element, axis);
        // The place is on a cut of each free axis by now, so find() succeeds, and the walk ends at
        // 0 or 4 at the latest.
        const auto walk = [&](int step) {
            CellPlace at = place;
            auto position = std::find(positions.begin(), positions.end(), place[axis]);
            do
                at[axis] = *(position += step);
            while (IsInner(element, at));
            return at;
        };
        const CellPlace low = walk(-1), high = walk(1);
        const std::optional<Sum> a = Value(element, low), b = Value(element, high);
        if (!a || !b) return std::nullopt;
        const double share = double(place[axis] - low[axis]) / (high[axis] - low[axis]);
        // With three free axes and place 1 between 0 and 4, the lower end gets 3 / 4 / 3 = 1 / 4
        // and the upper one 1 / 12.
        AddScaled(&sum, *a, (1 - share) / freeAxes);
        AddScaled(&sum, *b, share / freeAxes);
    }
    return sum;
}

StencilRule::Sum StencilRule::ChildrenAt(int cell, const CellPlace& place) {
    Sum sum;
    for (int child = 0; child < 8; ++child) {
        double weight = 1;
        for (int axis = 0; axis < 3; ++axis) {
            // The children's centres are a quarter to either side of the cell's. For a cell at 0,
            // place 0 takes half from each side, while place 1 is on the centre of the upper
            // children and takes nothing from the lower.
            const int centre = 4 * SideOf(cell, axis) + (SideOf(child, axis) ? 1 : -1);
            weight *= std::max(0.0, 1 - std::abs(place[axis] - centre) / 2.0);
        }
        if (weight > 0) sum[uint8_t(TreeArray3D::kStencilChild | child << 3 | cell)] = weight;
    }
    return sum;
}

} // namespace GRZ
