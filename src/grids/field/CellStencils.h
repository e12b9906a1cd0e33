// How a field is read between cells of different sizes.
//
// A point lies between the centres of eight cells of one size, its dual cell, some of which may be
// subdivided. The dual cell is split where the centres of their children lie, at a quarter and at
// three quarters of an axis. Each corner of the resulting boxes has a stencil, the weights of the
// cells and children that give its value; inside a box the eight corners are blended.
//
// The stencils are such that neighbouring dual cells agree on the face they share, and that a field
// which is linear in space comes out exactly.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "grids/tree/TreeArray3D.h"

namespace GRZ {

// Entries as TreeArray3D::StencilEntryId() reads them, each with its weight, by ascending weight.
// Empty at the centre of a subdivided cell, where nobody asks.
struct CellStencil {
    uint8_t count = 0;
    const uint8_t* entries = nullptr;
    const float* weights = nullptr;
};

// One axis of a dual cell: bit 0 is set when it is split at a quarter, bit 1 at three quarters.
using SplitMode = uint8_t;

// The boxes of one kind of dual cell. Corner (i, j, k), counted along x, y and z, has stencil
// 16 i + 4 j + k.
struct CellStencilTable {
    std::array<SplitMode, 3> splits = {};
    std::array<const CellStencil*, 64> stencils = {};
};

// All kinds, by the code that tells which of the eight cells are subdivided.
class CellStencils {
public:
    // Made on the first call, in a few milliseconds. Safe on several threads.
    static const CellStencils& Get();

    // Not for the codes 0 and 255.
    const CellStencilTable& TableOf(uint8_t code) const { return fTables[code]; }

    // Codes that are the same up to turns and reflections of the cube are one class and share the
    // table of the smallest. `corners` tells onto which corner of the code's own dual cell each of
    // that table's corners is mapped; children are renamed in the same way.
    struct Class {
        uint8_t canonicalCode;
        int8_t index; // of the class; -1 for code 0
        std::array<uint8_t, 8> corners;
        std::array<uint8_t, 3> axes; // the code's axis for each of the table's
        std::array<bool, 3> reflected;

        // From the code's own dual cell, in coordinates from 0 to 1 or in quarters.
        QelVector3 ToCanonical(const QelVector3& p) const { return Turned(p, 1.0f); }
        std::array<int, 3> ToCanonical(const std::array<int, 3>& p) const { return Turned(p, 4); }

    private:
        template <typename Place, typename Unit>
        Place Turned(const Place& p, Unit unit) const {
            Place q;
            for (int axis = 0; axis < 3; ++axis)
                q[axis] = reflected[axis] ? unit - p[axes[axis]] : p[axes[axis]];
            return q;
        }
    };
    const Class& ClassOf(uint8_t code) const { return fClasses[code]; }

    size_t StencilCount() const { return fStencils.size(); }
    size_t WeightListCount() const { return fWeightLists.size(); }

private:
    CellStencils();
    void BuildTables();
    void BuildClasses();

    std::vector<CellStencil> fStencils;
    std::vector<std::vector<uint8_t>> fEntryLists;
    std::vector<std::vector<float>> fWeightLists;
    std::array<CellStencilTable, 256> fTables;
    std::array<Class, 256> fClasses;
};

} // namespace GRZ
