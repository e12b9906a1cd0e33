// Makes in-between pictures. The motion of every pixel is estimated once; after that each picture
// costs only a warp.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

// Four channels per pixel, as bytes or floats. The memory belongs to the caller.
struct QelMotionImage {
    int width = 0, height = 0;
    int bitsPerChannel = 8; // or 32
    const void* pixels = nullptr;
    size_t rowBytes = 0;
};

struct QelMotionSettings {
    // How much the first three channels tell about the motion. The host's pictures store blue
    // first.
    float channelWeights[3] = {0.2989f, 0.5866f, 0.1144f};
    int smoothingIterations = 5; // more make the motion of neighbours more alike
    int pyramidLevels = 4;       // each finds motions twice as far
    int window = 21;             // pixels that move alike; larger is smoother
};

// Where the foreground is: white in the first channel, and black where the rest is.
struct QelMotionMasks {
    QelMotionImage left, right;
};

class QelMotionFlow {
public:
    // Both pictures must have the same size and format; they are copied. A pair with a side below
    // 16 pixels is too small for an estimate and is cross-faded.
    QelMotionFlow(const QelMotionImage& left, const QelMotionImage& right,
                  const QelMotionSettings& settings = {});
    // Estimates the foreground and the rest apart, so that neither drags the other along. The masks
    // have the size and format of the pictures.
    QelMotionFlow(const QelMotionImage& left, const QelMotionImage& right,
                  const QelMotionMasks& masks, const QelMotionSettings& settings = {});
    ~QelMotionFlow();

    // Time 0 is the left picture and 1 the right one. `pixels` has room for a picture of this size.
    void Interpolate(float time, void* pixels, size_t rowBytes) const;

private:
    struct Pair;
    std::unique_ptr<const Pair> fPair;
};
