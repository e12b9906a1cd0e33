// In-between views of a scene, made from the pictures that the host has.
#pragma once

#include <vector>

#include "records/QelTextureKey.h"

struct QelDrawBuffer;

struct QelInterpolatedTextureKey {
    std::vector<QelTextureKey> sources; // at least two, from the leftmost view to the rightmost
    float position = 0;                 // 0 is the leftmost, 1 the rightmost
    int levelOfDetail = 0;              // each level halves the size
};

class QelInBetweenPixels {
public:
    virtual ~QelInBetweenPixels() = default;

    // Sets `pixels` and `rowBytes` for the rectangle `tileRect` of the picture, which is
    // `sceneSize` large, in the buffer's bit depth. They are valid until the next call. False when
    // there are none. Render threads call it, one at a time.
    virtual bool GetPixels(const QelInterpolatedTextureKey& key, QelDrawBuffer* buffer) = 0;
};
