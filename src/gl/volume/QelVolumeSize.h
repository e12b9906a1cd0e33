// How large the 3D texture of a volume becomes.
#pragma once

#include <cstdint>

struct QelVolumeSize {
    int width, height, depth; // in voxels; the depth counts the slices

    int Largest() const {
        return width > height ? (width > depth ? width : depth) : (height > depth ? height : depth);
    }
};

// Powers of two that hold the volume, as far as the card's longest side and its memory allow.
// `totalVRAM` is in bytes; 0 when it isn't known.
QelVolumeSize QelFitVolumeTexture(const QelVolumeSize& source, int longestSide, uint32_t totalVRAM);
