// A counting sort: all that it does for a depth takes the same time, however many there are.
#include "gl/passes/transparency/QelFarthestFirst.h"

#include <algorithm>
#include <limits>

namespace {

constexpr uint32_t kSteps = 1 << 16; // from the farthest to the nearest

class DepthSteps {
public:
    explicit DepthSteps(std::span<const float> depths) {
        float nearest = std::numeric_limits<float>::max();
        for (const float depth : depths) {
            nearest = std::min(nearest, depth);
            fFarthest = std::max(fFarthest, depth);
        }
        const float range = fFarthest - nearest;
        fPerUnit = range > 0 ? float(kSteps - 1) / range : 0;
    }

    // NaN counts as the farthest.
    uint32_t Of(float depth) const {
        const float step = (fFarthest - depth) * fPerUnit;
        return step > 0 ? uint32_t(std::min(step, float(kSteps - 1))) : 0;
    }

private:
    float fFarthest = std::numeric_limits<float>::lowest();
    float fPerUnit = 0;
};

} // namespace

std::vector<uint32_t> QelFarthestFirst(std::span<const float> depths) {
    const DepthSteps steps(depths);
    std::vector<uint32_t> next(kSteps + 1); // by step: where its next depth goes
    for (const float depth : depths)
        next[steps.Of(depth) + 1]++;
    for (uint32_t step = 1; step < kSteps; step++)
        next[step] += next[step - 1];

    std::vector<uint32_t> order(depths.size());
    for (uint32_t i = 0; i < depths.size(); i++)
        order[next[steps.Of(depths[i])]++] = i;
    return order;
}

std::vector<uint32_t> QelFarthestFirst(std::span<const float> depths,
                                       std::span<const uint32_t> cells,
                                       std::span<const uint32_t> places) {
    std::vector<uint32_t> byDepth = QelFarthestFirst(depths);
    if (places.size() < 2) return byDepth;
    std::vector<uint32_t> next(places.size() + 1); // by place: where its next depth goes
    for (const uint32_t cell : cells)
        next[places[cell] + 1]++;
    for (size_t place = 1; place < next.size(); place++)
        next[place] += next[place - 1];
    std::vector<uint32_t> order(depths.size());
    for (const uint32_t i : byDepth)
        order[next[places[cells[i]]]++] = i;
    return order;
}
