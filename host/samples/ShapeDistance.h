// How far a point is from a shape, and on which side of it.
#pragma once

#include "grids/loose/QelLooseOctree.h"
#include "host/samples/Shape.h"

class ShapeDistance {
public:
    // The shape must live on, unchanged. Throws std::bad_alloc without memory.
    explicit ShapeDistance(const Shape& shape);

    // Below 0 inside: where the triangles, seen from the point, cover more than half of all
    // directions. So small holes do no harm.
    float At(const QelVector3& point) const;

    // As if all walls were at least so thick, also those of no thickness at all: samples that lie
    // farther apart than a wall is thick would see only some places of it.
    float AtWithWalls(const QelVector3& point, float leastThickness) const;

private:
    struct Place {
        float distance = HUGE_VALF;
        QelVector3 point = {};
    };
    using Corners = std::array<QelVector3, 3>;

    // All triangles at a node of the tree and below it.
    struct Branch {
        QelVector3 low = {HUGE_VALF, HUGE_VALF, HUGE_VALF}; // of the box around them
        QelVector3 high = {-HUGE_VALF, -HUGE_VALF, -HUGE_VALF};
        QelVector3 normal = {}; // the sum of theirs, each as long as its triangle is large
        QelVector3 centre = {}; // by area
        float area = 0;

        void Add(const Branch& other);
        float DistanceTo(const QelVector3& point) const;
        float Size() const;
    };
    static Branch BranchOf(const Corners& triangle);

    Corners CornersOf(uint32_t triangle) const;
    Branch Gather(GRZ::TreeNodeId node);
    Place Nearest(GRZ::TreeNodeId node, const QelVector3& point, Place nearest) const;
    bool IsInside(const QelVector3& point) const;
    float SolidAngle(GRZ::TreeNodeId node, const QelVector3& point) const;

    const Shape& fShape;
    QelLooseOctree fTree;
    std::vector<Branch> fBranches; // by node
};
