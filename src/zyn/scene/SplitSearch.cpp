#include "zyn/scene/SplitSearch.h"

#include <algorithm>
#include <bit>

namespace ZYN {

// The bits of a float order like a whole number once negative ones are turned around. Adding 0
// makes both zeros the same.
SplitSearch::SplitEvent::SplitEvent(float position, EVENT kind, uint32_t count) {
    const uint32_t bits = std::bit_cast<uint32_t>(position + 0.0f);
    const uint32_t ordered = bits ^ (bits >> 31 ? ~0u : 1u << 31);
    mnKey = uint64_t(ordered) << 32 | uint64_t(kind) << 30 | std::min(count, kMaxCount);
}

float SplitSearch::SplitEvent::position() const {
    const uint32_t ordered = mnKey >> 32;
    return std::bit_cast<float>(ordered ^ (ordered >> 31 ? 1u << 31 : ~0u));
}

bool SplitSearch::reserve(int32_t objects) {
    return 2 * objects <= mEvents.getSize() || mEvents.resize(std::max(4 * objects, 512), false);
}

bool SplitSearch::findSplit(const BBox& node, const QueryObject* begin, const QueryObject* end,
                            TreeSplit* split) {
    const float4 extent = node.extent();
    int axes[] = {0, 1, 2};
    std::stable_sort(axes, axes + 3, [&](int a, int b) { return extent[a] > extent[b]; });

    split->mnAxis = axes[0];
    split->mbPlanarLeft = false;
    float lowest = 1e20f;
    uint32_t count = 0;
    for (int axis : axes) {
        count = collectEvents(axis, begin, end);
        const Candidate best = sweepAxis(node, axis, count);
        if (best.mfCost < count) {
            *split = {axis, best.mfPosition, best.mbPlanarLeft, false, best.mfCost};
            return true;
        }
        if (best.mfCost >= lowest) continue;
        lowest = best.mfCost;
        split->mnAxis = axis;
        split->mbPlanarLeft = best.mbPlanarLeft;
    }

    // No plane is worth it, but so many triangles in one leaf would be worse.
    if (count <= 32) return false;
    split->mfSplitPos = (node.mvMin[split->mnAxis] + node.mvMax[split->mnAxis]) * 0.5f;
    split->mbMedian = true;
    return true;
}

uint32_t SplitSearch::collectEvents(int axis, const QueryObject* begin, const QueryObject* end) {
    SplitEvent* event = mEvents.begin();
    uint32_t total = 0;
    for (const QueryObject* object = begin; object != end; ++object) {
        const float low = object->mBounds.mvMin[axis], high = object->mBounds.mvMax[axis];
        total += object->mnCount;
        if (low == high) {
            *event++ = SplitEvent(low, EVENT_PLANAR, object->mnCount);
        } else {
            *event++ = SplitEvent(low, EVENT_START, object->mnCount);
            *event++ = SplitEvent(high, EVENT_END, object->mnCount);
        }
    }
    mnEvents = static_cast<int32_t>(event - mEvents.begin());
    std::sort(mEvents.begin(), event);
    return total;
}

SplitSearch::Candidate SplitSearch::sweepAxis(const BBox& node, int axis, uint32_t count) const {
    const float4 extent = node.extent();
    const float e1 = extent[(axis + 1) % 3], e2 = extent[(axis + 2) % 3];
    const float section = e1 * e2, perimeter = e1 + e2;
    const float perSurface = 1 / (section + perimeter * extent[axis]);
    const float low = node.mvMin[axis], high = node.mvMax[axis];

    Candidate best;
    uint32_t left = 0, open = 0, right = count;
    const auto evaluate = [&](float leftEnd, float rightBegin, bool planarLeft) {
        const float leftSurface = (leftEnd - low) * perimeter + section;
        const float rightSurface = std::max(high - rightBegin, 0.0f) * perimeter + section;
        const float cost = (leftSurface * static_cast<float>(open + left) +
                            rightSurface * static_cast<float>(open + right)) *
                           perSurface;
        if (cost < best.mfCost) best = {cost, leftEnd, planarLeft};
    };

    const SplitEvent* event = mEvents.begin();
    const SplitEvent* const end = event + mnEvents;
    while (event != end) {
        const SplitEvent first = *event;
        const float position = first.position();
        uint32_t group = 0;
        for (; event != end && event->isLike(first); ++event)
            group += event->count();
        // Where nothing spans the gap up to the next object, the right side begins behind it.
        const auto rightBegin = [&] {
            return open == 0 && event != end ? event->position() : position;
        };

        switch (first.kind()) {
            case EVENT_END:
                left += group;
                open -= group;
                if (position != high) evaluate(position, rightBegin(), false);
                break;
            case EVENT_PLANAR:
                evaluate(position, position, false);
                right -= group;
                left += group;
                evaluate(position, rightBegin(), true);
                break;
            case EVENT_START:
                if (position != low) evaluate(position, position, true);
                open += group;
                right -= group;
                break;
        }
    }
    return best;
}

} // namespace ZYN
