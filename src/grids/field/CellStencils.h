// How a field is interpolated between cells of different sizes.
//
// A point lies between the centres of eight cells of one size, its dual cell, and any of these may
// be subdivided. The dual cell is split at the centres of their children, which are at a quarter
// and three quarters of an axis. Each corner of the resulting boxes has a stencil: the weights of
// the cells and children that give its value. Inside a box the eight corners are blended.
//
// Neighbouring dual cells agree on the face they share, and a linear field is reproduced exactly.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "grids/tree/TreeArray3D.h"

namespace GRZ {

// Entries as read by TreeArray3D::StencilEntryId(), with their weights in ascending order. Empty at
// the centre of a subdivided cell, which is never read.
struct CellStencil {
    uint8_t count = 0;
    const uint8_t* entries = nullptr;
    const float* weights = nullptr;
};

// One axis of a dual cell: bit 0 is set if it is split at a quarter, bit 1 at three quarters.
using SplitMode = uint8_t;

// The boxes of one kind of dual cell. Corner (i, j, k), counted along x, y and z, has stencil 16 i
// + 4 j + k.
struct CellStencilTable {
    std::array<SplitMode, 3> splits = {};
    std::array<const CellStencil*, 64> stencils = {};
};

// All kinds of dual cells. A code has a bit for each of the eight cells that is subdivided.
class CellStencils {
public:
    // Built on the first call, in a few milliseconds. Safe on several threads.
    static const CellStencils& Get();

    // Not for the codes 0 and 255.
    const CellStencilTable& TableOf(uint8_t code) const { return fTables[code]; }

    // Codes that differ only by rotations and reflections of the cube form a class and share the
    // table of the smallest one. `corners` maps that table's corners to the code's own dual cell;
    // children are renamed in the same way.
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
