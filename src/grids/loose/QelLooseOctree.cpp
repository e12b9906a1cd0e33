/*
 * Keeps boxes in a loose octree over a unit cube and collects those near a sphere. Insert() goes
 * down from the root while a child can hold the box, splits crowded leaves on the way and links
 * the element into the last node's list. Find() turns the sphere into grid coordinates, and
 * Visit() gathers the whole list of each node it may touch. The lists are chains of slot numbers
 * that end with 0, so a slot's box is at slot - 1 in fBoxes. InitFromFrame() has to succeed before
 * the first insert.
 */
#include "grids/loose/QelLooseOctree.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "math/QelVector.h"

namespace {

constexpr uint32_t kSplitThreshold = 5;

// Allows for rounded grid coordinates, and for a point in the very corner of its cell.
constexpr float kRoundingSlack = 1e-6f;

constexpr QelVector3 kRootCentre = {0.5f, 0.5f, 0.5f};

// Bits 0, 1 and 2 of the octant choose the upper half on x, y and z. From the root's centre, with
// a child's side of 0.5, octant 5 is centred at (0.75, 0.25, 0.75).
QelVector3 ChildCentre(const QelVector3& centre, float childSide, uint32_t octant) {
    const float offset = childSide / 2;
    return {centre.x + (octant & 1 ? offset : -offset), centre.y + (octant & 2 ? offset : -offset),
            centre.z + (octant & 4 ? offset : -offset)};
}

} // namespace

// In grid coordinates.
struct QelLooseOctree::Sphere {
    QelVector3 centre;
    float radius;
};

QelLooseOctree::QelLooseOctree(float looseness) : fLooseness(looseness), fHeads(GetPoolManager()) {}

bool QelLooseOctree::Reset() {
    fSlots.Release();
    fBoxes.reset();
    return true;
}

bool QelLooseOctree::InitFromFrame(const GRZ::QelGridFrame3D& frame) {
    const GRZ::CellCounts& cells = frame.GetRootCells();
    const uint32_t mostCells = std::max({cells[0], cells[1], cells[2], 1u});
    // Rounds down: 5 root cells have a bit width of 3 and give 2 more levels. The 1u above keeps
    // this from wrapping if all counts are 0.
    const uint32_t extraLevels = std::bit_width(mostCells) - 1;
    GRZ::QelGridFrame3D single = frame;
    single.SetFrame(frame.GetExtent(), frame.GetCentre(), frame.GetMaxLevel() + extraLevels,
                    {1, 1, 1});
    SetFrame(single);
    for (int axis = 0; axis < 3; ++axis) {
        fOrigin[axis] = frame.GetCentre()[axis] - frame.GetExtent()[axis] / 2;
        fScale[axis] = 1 / frame.GetExtent()[axis];
    }
    if (!SetupFromFrame()) return false;
    fHeads[RootCellId(0, 0, 0)] = 0;
    return true;
}

QelVector3 QelLooseOctree::PointToGrid(const QelVector3& point) const {
    return {(point.x - fOrigin.x) * fScale.x, (point.y - fOrigin.y) * fScale.y,
            (point.z - fOrigin.z) * fScale.z};
}

// ---- Insertion

bool QelLooseOctree::Insert(uint32_t id, const QelVector3& point, const QelVector3& extent) {
    if (!HasRootGrid()) return false;
    const ElementBox box = {point, extent};
    GRZ::TreeNodeId node = RootCellId(0, 0, 0);
    QelVector3 centre = kRootCentre;
    float childSide = 0.5f;
    for (uint32_t level = 0; level < GetFrame().GetMaxLevel(); ++level, childSide /= 2) {
        QelVector3 childCentre = centre;
        // ChildFor() changes the centre even if it returns -1, hence the copy.
        const int octant = ChildFor(box, childSide, &childCentre);
        if (octant < 0) break;
        if (IsLeaf(node) && !(IsWorthSplitting(node, point) && Split(node, centre, childSide)))
            break;
        node = ChildOf(node, octant);
        centre = childCentre;
    }
    return AddToNode(node, id, box);
}

// The child that may hold the box, or -1. `centre` changes from the node's to the child's.
int QelLooseOctree::ChildFor(const ElementBox& box, float childSide, QelVector3* centre) const {
    const uint32_t octant = (box.point.x > centre->x ? 1 : 0) + (box.point.y > centre->y ? 2 : 0) +
                            (box.point.z > centre->z ? 4 : 0);
    *centre = ChildCentre(*centre, childSide, octant);
    // The box fits if its centre's distance plus half its extent is within half the loose side.
    // With childSide 0.5 and looseness 0.5 that side is 1, so a box of extent 0.2 may lie up to
    // 0.4 from the child's centre.
    const float looseSide = childSide * (1 + 2 * fLooseness);
    for (int axis = 0; axis < 3; ++axis)
        if (2 * std::fabs(box.point[axis] - (*centre)[axis]) > looseSide - box.extent[axis])
            return -1;
    return static_cast<int>(octant);
}

// Meshes repeat positions for every face. Splitting can't separate such elements and would only
// build a chain of nodes down to the last level.
bool QelLooseOctree::IsWorthSplitting(GRZ::TreeNodeId node, const QelVector3& newcomer) const {
    uint32_t slot = fHeads[node];
    bool allAlike = true;
    // Fewer than five elements end this at slot 0. In longer lists the first five decide alone.
    for (uint32_t count = 0; count < kSplitThreshold; ++count, slot = fSlots[slot].next) {
        if (slot == 0) return false;
        allAlike = allAlike && fBoxes.get()[slot - 1].point == newcomer;
    }
    return !allAlike;
}

// Subdivides a leaf and moves the elements that fit to its children. False without memory.
bool QelLooseOctree::Split(GRZ::TreeNodeId node, const QelVector3& centre, float childSide) {
    if (!Subdivide(node)) return false;
    uint32_t* childHeads = fHeads.ElementAt(ChildOf(node));
    std::fill_n(childHeads, 8, 0);
    // `link` is the place that holds the current slot: the node's head, or the `next` of the last
    // element that stays. The first element thus needs no special case.
    for (uint32_t* link = fHeads.ElementAt(node); *link != 0;) {
        const uint32_t slot = *link;
        uint32_t& next = fSlots[slot].next;
        QelVector3 childCentre = centre;
        const int octant = ChildFor(fBoxes.get()[slot - 1], childSide, &childCentre);
        if (octant < 0) {
            link = &next;
            continue;
        }
        *link = next;
        // The node's list has to skip the slot before this, or its remainder would be lost.
        next = childHeads[octant];
        childHeads[octant] = slot;
    }
    return true;
}

bool QelLooseOctree::AddToNode(GRZ::TreeNodeId node, uint32_t id, const ElementBox& box) {
    if (fSlots.IsFull() && !GrowSlots()) return false;
    const uint32_t slot = fSlots.Add(id, fHeads.ElementAt(node));
    fBoxes.get()[slot - 1] = box;
    return true;
}

// The boxes go first: if only they grow, nothing breaks.
bool QelLooseOctree::GrowSlots() {
    return GrowElementArray(&fBoxes, fSlots.GetCapacity(), fSlots.GetNextCapacity()) &&
           fSlots.Grow();
}

uint32_t QelLooseOctree::CountElements(GRZ::TreeNodeId node) const {
    uint32_t count = 0;
    for (ElementIterator at(*this, node); !at.IsAtEnd(); at.Next())
        ++count;
    return count;
}

// ---- Queries

void QelLooseOctree::Find(const QelVector3& point, float radius, std::vector<uint32_t>* out) const {
    if (!HasRootGrid()) return;
    // The largest scale makes the sphere big enough on every axis. Extents of 10, 20 and 40 give
    // scales up to 0.1, so a radius of 2 becomes 0.2.
    const float scale = std::max({fScale.x, fScale.y, fScale.z});
    const Sphere sphere = {PointToGrid(point), radius * scale + kRoundingSlack};
    Visit(RootCellId(0, 0, 0), kRootCentre, 1, sphere, out);
}

// Compares the cubes around the sphere and the nodes axis by axis. A few extra elements cost less
// than an exact test at every node.
void QelLooseOctree::Visit(GRZ::TreeNodeId node, const QelVector3& centre, float side,
                           const Sphere& sphere, std::vector<uint32_t>* out) const {
    for (uint32_t slot = fHeads[node]; slot != 0; slot = fSlots[slot].next)
        out->push_back(fSlots[slot].id);
    if (IsLeaf(node)) return;

    constexpr uint32_t kLowerHalf[] = {0x55, 0x33, 0x0F}; // the children, as a set of bits
    const float childSide = side / 2;
    // With childSide 0.5, looseness 0 and radius 0.1, reach is 0.35. A sphere 0.2 above the node's
    // centre on x is 0.45 from the lower children's centres and 0.05 from the upper ones', so the
    // x axis leaves 0xAA.
    const float reach = childSide * (0.5f + fLooseness) + sphere.radius;
    uint32_t children = 0xFF;
    for (int axis = 0; axis < 3; ++axis) {
        const float offset = sphere.centre[axis] - centre[axis];
        const bool lower = std::fabs(offset + childSide / 2) <= reach;
        const bool upper = std::fabs(offset - childSide / 2) <= reach;
        children &= (lower ? kLowerHalf[axis] : 0) | (upper ? ~kLowerHalf[axis] : 0);
    }
    for (; children != 0; children &= children - 1) {
        const uint32_t k = std::countr_zero(children);
        Visit(ChildOf(node, k), ChildCentre(centre, childSide, k), childSide, sphere, out);
    }
}
