// The search for the plane that divides a node of the scene's tree: the one that makes the surfaces
// of both sides, each times its triangles, smallest. All ends of the objects' boxes are tried.
#pragma once

#include "zyn/core/Array1D.h"
#include "zyn/scene/QueryObject.h"

namespace ZYN {

// A plane that divides a node's objects. With mbMedian it doesn't: the objects are then halved in
// the order that they have.
struct TreeSplit {
    int mnAxis;
    float mfSplitPos;
    bool mbPlanarLeft; // objects that lie in the plane go to the left
    bool mbMedian;
    float mfCost; // of both sides, as a number of triangles that a ray tests
};

class SplitSearch {
public:
    // Makes room for that many objects. False when there is no memory.
    bool reserve(int32_t objects);

    // Where to divide the objects of a node with that box. False when it had better stay whole.
    // Every object needs room from reserve().
    bool findSplit(const BBox& node, const QueryObject* begin, const QueryObject* end,
                   TreeSplit* split);

private:
    // An end of an object's box along the axis, or both when the object lies flat across it. As one
    // number, so that events sort by position, and by kind where positions are equal.
    enum EVENT : uint32_t { EVENT_END, EVENT_PLANAR, EVENT_START };
    class SplitEvent {
    public:
        SplitEvent() = default;
        SplitEvent(float position, EVENT kind, uint32_t count);
        float position() const;
        EVENT kind() const { return static_cast<EVENT>(mnKey >> 30 & 3); }
        uint32_t count() const { return mnKey & kMaxCount; }
        bool isLike(SplitEvent other) const { return mnKey >> 30 == other.mnKey >> 30; }
        bool operator<(SplitEvent other) const { return mnKey < other.mnKey; }

    private:
        static constexpr uint32_t kMaxCount = (1 << 30) - 1;
        uint64_t mnKey;
    };
    struct Candidate {
        float mfCost = 1e20f;
        float mfPosition = 0;
        bool mbPlanarLeft = false;
    };

    uint32_t collectEvents(int axis, const QueryObject* begin, const QueryObject* end);
    Candidate sweepAxis(const BBox& node, int axis, uint32_t count) const;

    Array1D<SplitEvent> mEvents;
    int32_t mnEvents = 0; // in use
};

} // namespace ZYN
