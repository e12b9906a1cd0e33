// The images of a volume's slices, as the host has them and as a texture takes them.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "records/QelDrawBuffer.h"

struct QelVolumeSlice {
    std::vector<uint8_t> bytes; // the bottom row first
    int bytesPerChannel = 1;    // or 2: whole numbers up to 65535

    // Of a slice with four channels.
    bool HasClearPlaces() const;
};

// Brings an image of the host, which may have any size and number of channels, into the size and
// the 1 or 4 channels of a slice. Empty when it has no pixels or neither 8 nor 16 bits for each
// channel.
QelVolumeSlice QelMakeVolumeSlice(const QelDrawBuffer& image, int width, int height, int channels);

// How a volume ends at the borders of its images.
enum class QelVolumeBorder {
    kClear,  // the border is transparent
    kFading, // the border has half its colours and half its opacity
};

// Of an image with four channels, alpha last. Places that are clear already become black. For
// clients.
void QelClearImageBorderAlpha(std::span<uint8_t> rgba, int width, QelVolumeBorder border);
void QelClearImageBorderAlpha(std::span<uint16_t> rgba, int width, QelVolumeBorder border);

std::vector<uint8_t> QelExtractAlphaChannel(std::span<const uint8_t> rgba); // for clients
