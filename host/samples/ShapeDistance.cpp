/*
 * Finds the signed distance from a point to a triangle shape. The constructor sorts the triangles
 * into a loose octree and then stores for its nodes a summary of what lies at and below them: box,
 * area, centre and summed normal. Queries walk down from the root and only read: Nearest uses the
 * boxes to skip branches, and SolidAngle uses the summaries to treat distant branches as one
 * triangle. The first gives the distance, the second its sign.
 */
#include "host/samples/ShapeDistance.h"

#include <algorithm>
#include <cmath>
#include <new>

#include "grids/QelTriangleDistance.h"
#include "math/QelVector.h"

namespace {

// From this many sizes away a branch looks like one small triangle.
constexpr float kFarAway = 2;

// The triple product and the denominator give the tangent of half the angle. atan2 rather than a
// division keeps the result right where the denominator drops to 0 or below, for a triangle that
// covers a quarter of all directions or more.
float SolidAngleOf(const QelVector3& u, const QelVector3& v, const QelVector3& w) {
    const float lu = Length(u), lv = Length(v), lw = Length(w);
    return 2 * std::atan2(Dot(u, Cross(v, w)),
                          lu * lv * lw + Dot(u, v) * lw + Dot(v, w) * lu + Dot(w, u) * lv);
}

} // namespace

void ShapeDistance::Branch::Add(const Branch& other) {
    for (int axis = 0; axis < 3; ++axis) {
        low[axis] = std::min(low[axis], other.low[axis]);
        high[axis] = std::max(high[axis], other.high[axis]);
    }
    normal = normal + other.normal;
    area += other.area;
    // Uses the area that already includes the other branch. Area 1 centred at 0 and area 3 centred
    // at 4 give 0 + 3/4 * 4 = 3. The check avoids dividing by 0 while there are only empty or
    // degenerate parts.
    if (area > 0) centre = centre + other.area / area * (other.centre - centre);
}

float ShapeDistance::Branch::DistanceTo(const QelVector3& point) const {
    QelVector3 outside;
    for (int axis = 0; axis < 3; ++axis)
        outside[axis] = std::max({low[axis] - point[axis], point[axis] - high[axis], 0.0f});
    return Length(outside);
}

float ShapeDistance::Branch::Size() const { return Length(high - low); }

ShapeDistance::ShapeDistance(const Shape& shape) : fShape(shape), fTree(0.5f) {
    Branch whole;
    for (uint32_t i = 0; i < shape.triangles.size() / 3; ++i)
        whole.Add(BranchOf(CornersOf(i)));
    // The diagonal of the box serves as the side of the cube, so the whole shape fits around its
    // centre.
    const float side = whole.Size();

    constexpr uint32_t kLevels = 12;
    GRZ::QelGridFrame3D frame;
    frame.SetFrame({side, side, side}, (whole.low + whole.high) / 2, kLevels, {1, 1, 1});
    if (!fTree.InitFromFrame(frame)) throw std::bad_alloc();
    for (uint32_t i = 0; i < shape.triangles.size() / 3; ++i) {
        const Branch triangle = BranchOf(CornersOf(i));
        if (!fTree.Insert(i, fTree.PointToGrid((triangle.low + triangle.high) / 2),
                          (triangle.high - triangle.low) / side))
            throw std::bad_alloc();
    }
    // Follows the insertions, since the summaries are indexed by node and Gather writes them by
    // node id.
    fBranches.resize(fTree.GetPoolManager()->GetNodeCapacity());
    Gather(fTree.RootCellId(0, 0, 0));
}

ShapeDistance::Corners ShapeDistance::CornersOf(uint32_t triangle) const {
    const uint32_t* corners = &fShape.triangles[3 * triangle];
    return {fShape.positions[corners[0]], fShape.positions[corners[1]],
            fShape.positions[corners[2]]};
}

ShapeDistance::Branch ShapeDistance::BranchOf(const Corners& triangle) {
    const auto& [a, b, c] = triangle;
    Branch branch;
    for (const QelVector3& corner : triangle)
        for (int axis = 0; axis < 3; ++axis) {
            branch.low[axis] = std::min(branch.low[axis], corner[axis]);
            branch.high[axis] = std::max(branch.high[axis], corner[axis]);
        }
    // Half the cross product is as long as the triangle's area. Summed up, such normals describe
    // how much of a branch faces a given direction.
    branch.normal = Cross(b - a, c - a) / 2;
    branch.area = Length(branch.normal);
    branch.centre = (a + b + c) / 3;
    return branch;
}

ShapeDistance::Branch ShapeDistance::Gather(GRZ::TreeNodeId node) {
    Branch branch;
    // Triangles can sit at inner nodes too, so a node combines its own with those of its children.
    for (QelLooseOctree::ElementIterator at(fTree, node); !at.IsAtEnd(); at.Next())
        branch.Add(BranchOf(CornersOf(at.GetId())));
    if (!fTree.IsLeaf(node))
        for (uint32_t k = 0; k < 8; ++k)
            branch.Add(Gather(fTree.ChildOf(node, k)));
    return fBranches[node] = branch;
}

float ShapeDistance::At(const QelVector3& point) const {
    const float distance = Nearest(fTree.RootCellId(0, 0, 0), point, {}).distance;
    return IsInside(point) ? -distance : distance;
}

float ShapeDistance::AtWithWalls(const QelVector3& point, float leastThickness) const {
    const auto [distance, surface] = Nearest(fTree.RootCellId(0, 0, 0), point, {});
    const float side = IsInside(point) ? -1 : 1;
    // The correction below is at most half of leastThickness, so it can't change the sign this far
    // out. A distance of 0 is returned as well, since it is a divisor below.
    if (distance > 2 * leastThickness || !(distance > 0)) return side * distance;

    // So far below the surface there is the other side of a wall that is thinner.
    const float beyond = At(surface + side * leastThickness / distance * (surface - point));
    return side * distance - std::max(beyond, 0.0f) / 2;
}

bool ShapeDistance::IsInside(const QelVector3& point) const {
    // Inside a closed shape with its fronts outwards the sum is 4 pi, outside it is 0; this is the
    // middle.
    return SolidAngle(fTree.RootCellId(0, 0, 0), point) > 2 * float(M_PI);
}

// `nearest` or what is nearer.
ShapeDistance::Place ShapeDistance::Nearest(GRZ::TreeNodeId node, const QelVector3& point,
                                            Place nearest) const {
    for (QelLooseOctree::ElementIterator at(fTree, node); !at.IsAtEnd(); at.Next()) {
        const auto [a, b, c] = CornersOf(at.GetId());
        const QelVector3 place = QelClosestPointOnTriangle(point, a, b, c).point;
        const float distance = Length(place - point);
        if (distance < nearest.distance) nearest = {distance, place};
    }
    if (fTree.IsLeaf(node)) return nearest;

    std::array<float, 8> distances;
    // The distance to a box is never more than that to a triangle within it, so a child whose box
    // isn't nearer than the best place can be skipped.
    for (uint32_t k = 0; k < 8; ++k)
        distances[k] = fBranches[fTree.ChildOf(node, k)].DistanceTo(point);
    // The nearest child first, then those beside it: they leave little to do for the others.
    const auto first =
        uint32_t(std::min_element(distances.begin(), distances.end()) - distances.begin());
    // Goes through each child once, for first = 5 in the order 5, 4, 7, 6, 1, 0, 3, 2. The
    // comparison uses the latest result, so finds in earlier children shut out later ones.
    for (uint32_t k = 0; k < 8; ++k)
        if (distances[k ^ first] < nearest.distance)
            nearest = Nearest(fTree.ChildOf(node, k ^ first), point, nearest);
    return nearest;
}

// How much of the directions around the point the triangles cover, with their backs towards it; a
// front counts below 0.
float ShapeDistance::SolidAngle(GRZ::TreeNodeId node, const QelVector3& point) const {
    const Branch& branch = fBranches[node];
    if (!(branch.area > 0)) return 0;
    const QelVector3 away = branch.centre - point;
    const float distance = Length(away);
    // Area times cosine over the squared distance. An area of 1 seen squarely from behind at
    // distance 10 gives 10 / 1000 = 0.01. Nearer branches are summed triangle by triangle, and
    // their children decide anew.
    if (distance > kFarAway * branch.Size())
        return Dot(branch.normal, away) / (distance * distance * distance);

    float angle = 0;
    for (QelLooseOctree::ElementIterator at(fTree, node); !at.IsAtEnd(); at.Next()) {
        const auto [a, b, c] = CornersOf(at.GetId());
        angle += SolidAngleOf(a - point, b - point, c - point);
    }
    if (!fTree.IsLeaf(node))
        for (uint32_t k = 0; k < 8; ++k)
            angle += SolidAngle(fTree.ChildOf(node, k), point);
    return angle;
}
