// The light that reaches a surface from all sides, as nine harmonics in one matrix per colour. For
// a normal n it is n * M * n.
#pragma once

#include "records/QelTypes.h"

struct QelDrawBuffer;
struct QelRenderState;
struct QelTextureKey;

struct QelHarmonics {
    QelMatrix red, green, blue;
};

// The light of the surroundings in `image`, a latitude-longitude map whose first row in memory is
// around +y. `color` replaces transparent pixels, or a missing image.
QelHarmonics QelComputeHarmonics(const QelDrawBuffer* image, const QelVector3& color);

// The same for an image of the host.
QelHarmonics QelFetchHarmonics(const QelTextureKey& image, const QelRenderState& state,
                               const QelVector3& color);
