#pragma once

#include <cstdint>
#include <vector>

#include "zyn/core/memory/GrowableArray.h"
#include "zyn/math/Vector.h"
#include "zyn/ray/Primitive.h"

namespace ZYN {

// Which hit a query wants.
enum class HIT { CLOSEST, ANY };

// A bounding-volume hierarchy over a collection's primitives.
//
// A printer's paths often run diagonally, and the axis-aligned box around such a tube is nearly
// empty. So there are also bounds along the four diagonals of a cube; together they give a solid
// with 14 sides.
//
// The primitives are halved down to single ones. Each node holds two levels of this binary tree:
// the bounds of four children, which are tested together.
class PrimitiveBVH {
public:
    typedef std::vector<Primitive*> Primitives;

    // Sorts the primitives into the order of the leaves, which refer to them by index, and numbers
    // them. `asBefore` spares the sorting: they are the same ones as in the last build, in the same
    // order, and stand nearly where they did. False, without a tree, if there is no memory.
    bool build(Primitives* primitives, bool asBefore = false);
    void clear() { mNodes.clear(); }
    bool isBuilt() const { return !mNodes.isEmpty(); }

    // The primitive that the ray hits, or null; the ray's far end moves to the hit. `*entered`
    // tells whether the ray reaches the tree's bounds. Only valid after build().
    //
    // Both forms give the same result: one has its own stack, the other is recursive.
    const Primitive* trace(HIT wanted, const Primitives& primitives, Ray* ray, bool* entered) const;
    const Primitive* traceRecursively(HIT wanted, const Primitives& primitives, Ray* ray,
                                      bool* entered) const;

private:
    static constexpr int kAxes = 7; // x, y, z and the diagonals
    static constexpr int kWidth = 4;

    struct alignas(64) Node {
        float4 mBounds[kAxes][2];  // minimum and maximum, a child in each lane
        int32_t mChildren[kWidth]; // a node, or the complement of a primitive's place
        uint32_t mnUsedLanes;      // a bit for each child that there is
    };
    struct Builder;
    struct Line;
    struct Pending;

    // Writes the children that the line reaches, the nearest last, and returns their number.
    static int reach(const Node& node, const Line& line, float farEnd, Pending* out);

    const Primitive* descend(HIT wanted, int32_t child, const Line& line,
                             const Primitives& primitives, Ray* ray) const;

    // The first node has a single child, the whole tree.
    GrowableArray<Node> mNodes;
    std::vector<int32_t> mOrder; // where each leaf's primitive stood before the last build
};

} // namespace ZYN
