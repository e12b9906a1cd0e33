// Pixel rectangles in the host's layout.
#pragma once

#include <algorithm>
#include <optional>

#include "records/QelTypes.h"

inline int32_t WidthOf(const QelRect& rect) { return rect.right - rect.left; }
inline int32_t HeightOf(const QelRect& rect) { return rect.bottom - rect.top; }

// Whether the sides are so near that sums and differences of them fit into an int, and the bytes of
// all pixels between them into 64 bits.
inline bool IsWithinReach(const QelRect& rect) {
    constexpr int32_t kFarthest = 1 << 28;
    return std::min({rect.left, rect.top, rect.right, rect.bottom}) > -kFarthest &&
           std::max({rect.left, rect.top, rect.right, rect.bottom}) < kFarthest;
}

// The overlap; none if the rectangles neither overlap nor touch.
inline std::optional<QelRect> Intersection(const QelRect& a, const QelRect& b) {
    const QelRect part = {std::max(a.top, b.top), std::max(a.left, b.left),
                          std::min(a.bottom, b.bottom), std::min(a.right, b.right)};
    if (part.left > part.right || part.top > part.bottom) return std::nullopt;
    return part;
}

inline bool Contains(const QelRect& outer, const QelRect& inner) {
    return inner.top >= outer.top && inner.left >= outer.left && inner.bottom <= outer.bottom &&
           inner.right <= outer.right;
}
