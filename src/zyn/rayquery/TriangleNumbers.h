#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "zyn/geometry/Triangle.h"

namespace ZYN {

// Numbers the triangles of many meshes, so that a build needs four bytes for each.
class TriangleNumbers {
public:
    // Takes over triangles that stay in place, and returns the number of the first; the others
    // follow. Nothing when there are no numbers left.
    std::optional<uint32_t> add(std::span<const Triangle> triangles) {
        const size_t first = mPages.size() * kPage;
        if (first + triangles.size() > UINT32_MAX) return {};
        for (size_t i = 0; i < triangles.size(); i += kPage)
            mPages.push_back(triangles.data() + i);
        return static_cast<uint32_t>(first);
    }
    const Triangle& operator[](uint32_t number) const {
        return mPages[number / kPage][number % kPage];
    }
    void clear() { mPages = {}; }

private:
    static constexpr uint32_t kPage = 64; // as many numbers belong to the same mesh

    std::vector<const Triangle*> mPages;
};

} // namespace ZYN
