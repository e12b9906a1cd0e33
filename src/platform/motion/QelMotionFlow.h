// Makes the pictures between two: how every pixel moves from one to the other is estimated once,
// then any number of pictures in between costs the warp only.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

// Four channels for each pixel, as bytes or floats. Somebody else's memory.
struct QelMotionImage {
    int width = 0, height = 0;
    int bitsPerChannel = 8; // or 32
    const void* pixels = nullptr;
    size_t rowBytes = 0;
};

struct QelMotionSettings {
    // How much the first three channels say about the motion; the pictures of the host are stored
    // with blue first.
    float channelWeights[3] = {0.2989f, 0.5866f, 0.1144f};
    int pyramidLevels = 4; // each finds motions twice as far
    int window = 21;       // pixels that move alike; larger is smoother
};

class QelMotionFlow {
public:
    // Both pictures must have one size and format; they are copied. A pair too small for an
    // estimate, below 12 pixels on a side, is faded from one to the other.
    QelMotionFlow(const QelMotionImage& left, const QelMotionImage& right,
                  const QelMotionSettings& settings = {});
    ~QelMotionFlow();

    // Time 0 is the left picture and 1 the right one. `pixels` has room for a picture of this size.
    void Interpolate(float time, void* pixels, size_t rowBytes) const;

private:
    struct Pair;
    std::unique_ptr<const Pair> fPair;
};
