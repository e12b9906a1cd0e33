/*
 * Builds the interpolation tables for the codes 1 to 254. BuildClasses() groups all codes by the
 * symmetries of the cube; BuildTables() then evaluates StencilRule for the smallest code of each
 * class and derives the other codes by renaming cells and children. Equal stencils and equal
 * weight lists are found through maps and stored once. The finished tables point to stencils,
 * which in turn point into the entry and weight lists, so none of these vectors may be resized
 * afterwards.
 */
#include "grids/field/CellStencils.h"

#include <algorithm>
#include <map>

#include "grids/field/StencilRule.h"

namespace GRZ {

namespace {

// Where a rotation or reflection of the cube takes each corner.
using CornerMap = std::array<uint8_t, 8>;

// Gives 6 orders of the axes times 8 reflections, 48 maps. The identity comes first, which
// BuildClasses() depends on.
std::vector<CornerMap> AllCubeSymmetries() {
    std::vector<CornerMap> symmetries;
    std::array<int, 3> axes = {0, 1, 2};
    do {
        for (int reflection = 0; reflection < 8; ++reflection) {
            CornerMap map;
            for (int corner = 0; corner < 8; ++corner) {
                int image = reflection;
                // Bit `axis` of the corner moves to bit axes[axis], and the reflection flips bits
                // of the result. With axes {1, 0, 2} and reflection 1, corner 1 goes to 2 ^ 1 = 3.
                for (int axis = 0; axis < 3; ++axis)
                    image ^= (corner >> axis & 1) << axes[axis];
                map[corner] = uint8_t(image);
            }
            symmetries.push_back(map);
        }
    } while (std::next_permutation(axes.begin(), axes.end()));
    return symmetries;
}

uint8_t ImageOf(uint8_t code, const CornerMap& map) {
    int image = 0;
    for (int corner = 0; corner < 8; ++corner)
        image |= (code >> corner & 1) << map[corner];
    return uint8_t(image);
}

// An entry has the corner of its cell in bits 0 to 2 and, if kStencilChild is set, the child in
// bits 3 to 5. A symmetry turns the children within a cell just as it turns the cells, so one map
// serves for both.
StencilTerms Renamed(const StencilTerms& terms, const CornerMap& corners) {
    StencilTerms renamed;
    for (const auto& [entry, weight] : terms) {
        const int child = entry & TreeArray3D::kStencilChild
                              ? TreeArray3D::kStencilChild | corners[entry >> 3 & 7] << 3
                              : 0;
        renamed[uint8_t(child | corners[entry & 7])] = weight;
    }
    return renamed;
}

} // namespace

const CellStencils& CellStencils::Get() {
    static const CellStencils stencils;
    return stencils;
}

// The order matters: BuildTables() reads the classes.
CellStencils::CellStencils() {
    BuildClasses();
    BuildTables();
}

void CellStencils::BuildTables() {
    struct Draft {
        std::vector<uint8_t> entries;
        std::vector<int> weights;
        auto operator<=>(const Draft&) const = default;
    };
    // Both maps number their keys in order of first appearance. Adding a known key changes nothing
    // and yields its old number.
    std::map<Draft, size_t> stencils;
    std::map<std::vector<int>, size_t> weightLists;
    std::array<std::array<int, 64>, 256> places;

    const auto remember = [&](const StencilTerms& terms) {
        std::vector<std::pair<int, uint8_t>> sorted;
        for (const auto& [entry, weight] : terms)
            sorted.emplace_back(weight, entry);
        // Sorting by weight gives equal stencils the same draft, and lets stencils that differ
        // only in their entries, such as rotated copies, share a weight list.
        std::sort(sorted.begin(), sorted.end());
        Draft draft;
        for (const auto& [weight, entry] : sorted) {
            draft.entries.push_back(entry);
            draft.weights.push_back(weight);
        }
        weightLists.emplace(draft.weights, weightLists.size());
        return int(stencils.emplace(std::move(draft), stencils.size()).first->second);
    };

    // The rule runs for one code of each class; the others are rotated copies.
    std::map<std::pair<int, CellPlace>, StencilTerms> canonicalTerms;
    // Ascending order ensures that the terms of the smallest code of a class are there before
    // another code of the class looks them up.
    for (int code = 1; code < 255; ++code) {
        const Class& cell = fClasses[code];
        const StencilRule rule{uint8_t(code)};
        const std::vector<int> positions[] = {rule.Positions(0), rule.Positions(1),
                                              rule.Positions(2)};
        // Positions are in quarters of the axis: with both 1 and 3 among them the mode is 1 + 2 =
        // 3, with only 3 it is 2.
        for (int axis = 0; axis < 3; ++axis)
            fTables[code].splits[axis] =
                SplitMode(std::count(positions[axis].begin(), positions[axis].end(), 1) +
                          2 * std::count(positions[axis].begin(), positions[axis].end(), 3));
        // Corners that an axis with fewer positions doesn't have keep -1, and their table pointers
        // stay null.
        places[code].fill(-1);
        for (size_t i = 0; i < positions[0].size(); ++i)
            for (size_t j = 0; j < positions[1].size(); ++j)
                for (size_t k = 0; k < positions[2].size(); ++k) {
                    const CellPlace place = {positions[0][i], positions[1][j], positions[2][k]};
                    int& index = places[code][16 * i + 4 * j + k];
                    if (code == cell.canonicalCode) {
                        // A place without a value gets the empty stencil, which has a number like
                        // the others and is distinct from -1.
                        const StencilTerms terms = rule.ValueAt(place).value_or(StencilTerms());
                        canonicalTerms[{code, place}] = terms;
                        index = remember(terms);
                    } else {
                        // The place is turned into the canonical dual cell, and the terms found
                        // there are renamed back to this code's cells. On a reflected axis, place
                        // 1 becomes 4 - 1 = 3.
                        const CellPlace canonical = cell.ToCanonical(place);
                        index = remember(Renamed(canonicalTerms.at({cell.canonicalCode, canonical}),
                                                 cell.corners));
                    }
                }
    }

    // Weights are integers up to here, so that equal lists compare as equal without rounding.
    fWeightLists.resize(weightLists.size());
    for (const auto& [weights, index] : weightLists)
        for (const int weight : weights)
            fWeightLists[index].push_back(float(double(weight) / kWeightUnit));
    // Both vectors get their final size before pointers to their elements are taken.
    fStencils.resize(stencils.size());
    fEntryLists.resize(stencils.size());
    for (const auto& [draft, index] : stencils) {
        fEntryLists[index] = draft.entries;
        fStencils[index] = {uint8_t(draft.entries.size()), fEntryLists[index].data(),
                            fWeightLists[weightLists.at(draft.weights)].data()};
    }
    for (int code = 1; code < 255; ++code)
        for (int corner = 0; corner < 64; ++corner)
            if (places[code][corner] >= 0)
                fTables[code].stencils[corner] = &fStencils[size_t(places[code][corner])];
}

void CellStencils::BuildClasses() {
    const std::vector<CornerMap> symmetries = AllCubeSymmetries();
    std::array<bool, 256> known = {};
    // Code 0 maps only to itself and takes -1, so code 1 starts class 0.
    int8_t classes = -1; // code 0 stands alone
    for (int canonical = 0; canonical < 256; ++canonical) {
        if (known[canonical]) continue;
        for (const CornerMap& map : symmetries) {
            const uint8_t code = ImageOf(uint8_t(canonical), map);
            // The first map that reaches a code is kept. For the canonical code this is the
            // identity, so its terms need no renaming.
            if (known[code]) continue;
            known[code] = true;
            Class& entry = fClasses[code];
            entry = {uint8_t(canonical), classes, map, {}, {}};
            for (int axis = 0; axis < 3; ++axis) {
                // Corners 0 and 1 << axis differ in one bit, whose value 1, 2 or 4 is halved to
                // axis 0, 1 or 2. The axis is reflected if corner 0 lands on its far side: map[0]
                // = 4 and map[1] = 0 give axis 2, reflected.
                const int difference = map[0] ^ map[1 << axis];
                entry.axes[axis] = uint8_t(difference >> 1);
                entry.reflected[axis] = map[0] & difference;
            }
        }
        ++classes;
    }
}

} // namespace GRZ
