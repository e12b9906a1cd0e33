#include "gl/volume/QelVolumeSize.h"

#include <algorithm>
#include <bit>

#include "base/QelLog.h"

namespace {

int Fit(int source, int longestSide, const char* side) {
    const int whole = int(std::bit_ceil(unsigned(std::max(source, 2))));
    if (whole <= std::max(longestSide, 2)) return whole;
    QelLogPrint("Capping %s at %d (GPU 3D Texture dimension limit)\n", side, longestSide);
    return std::max(longestSide, 2);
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

    QelLogPrint(">>> Calculating brick size to accommodate volume of %d x %d x %d\n", source.width,
                source.height, source.depth);
    QelVolumeSize size = {Fit(source.width, longestSide, "width"),
                          Fit(source.height, longestSide, "height"),
                          Fit(source.depth, longestSide, "depth")};
    while (BytesOf(size) > budget && size.Largest() > 2) {
        // Of equal sides the later one, so that the slices keep their detail longest.
        int& longest = size.depth == size.Largest()    ? size.depth
                       : size.height == size.Largest() ? size.height
                                                       : size.width;
        longest /= 2;
    }
    QelLogPrint(">>> Needed brick size: %d x %d x %d\n", size.width, size.height, size.depth);
    return size;
}
