// The light that falls on a surface from all sides, as nine harmonics in a matrix for each colour.
// For a normal n it is n * M * n.
#pragma once

#include "records/QelTypes.h"

struct QelDrawBuffer;
struct QelRenderState;
struct QelTextureKey;

struct QelHarmonics {
    QelMatrix red, green, blue;
};

// The light of surroundings that are `image`, in latitude and longitude; its first row in memory
// lies around +y. `color` shines through where the image is transparent, and everywhere without
// one.
QelHarmonics QelComputeHarmonics(const QelDrawBuffer* image, const QelVector3& color);

// The same for an image of the host.
QelHarmonics QelFetchHarmonics(const QelTextureKey& image, const QelRenderState& state,
                               const QelVector3& color);
