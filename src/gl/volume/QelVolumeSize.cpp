#include "gl/volume/QelVolumeSize.h"

#include <algorithm>
#include <bit>

namespace {

int Fit(int source, int longestSide) {
    const unsigned whole = std::bit_ceil(unsigned(std::max(source, 2)));
    return int(std::min(whole, unsigned(std::max(longestSide, 2))));
}

uint64_t BytesOf(const QelVolumeSize& size) {
    constexpr uint64_t kBytesPerVoxel = 4;
    return uint64_t(size.width) * uint64_t(size.height) * uint64_t(size.depth) * kBytesPerVoxel;
}

} // namespace

QelVolumeSize QelFitVolumeTexture(const QelVolumeSize& source, int longestSide,
                                  uint32_t totalVRAM) {
    // Left free for everything else in a frame. If the total is unknown (0), the difference wraps
    // round to the largest budget.
    constexpr uint32_t kReserved = 64 << 20;
    const auto budget = uint64_t((totalVRAM - kReserved) * 0.8);

    QelVolumeSize size = {Fit(source.width, longestSide), Fit(source.height, longestSide),
                          Fit(source.depth, longestSide)};
    while (BytesOf(size) > budget && size.Largest() > 2) {
        // Of equal sides the later one, so that the slices keep their detail longest.
        int& longest = size.depth == size.Largest()    ? size.depth
                       : size.height == size.Largest() ? size.height
                                                       : size.width;
        longest /= 2;
    }
    return size;
}
