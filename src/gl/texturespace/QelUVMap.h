// What fills a face that is moved to new texture coordinates: the map of its material that the host
// is painting, or a normal map that is made from its bumps.
#pragma once

#include <optional>

#include "math/matrix/QelMatrix.h"
#include "records/QelMapType.h"

struct QelMaterial;
struct QelRenderState;

// Whether the host wants the painted bump map as a normal map.
bool QelMakesNormalMap(const QelRenderState& state);

// Reads at most two images. Slots without an image that may be read are none.
struct QelUVMap {
    struct Normals {
        std::optional<QelMapType> bumpSlot, normalSlot;
        float strength = 0;
        QelSSEMatrix bumpMatrix = QelSSEMatrix::Identity();
        QelSSEMatrix normalMatrix = QelSSEMatrix::Identity();
    };

    std::optional<QelMapType> slot;
    QelVector3 baseColor = {0, 0, 0}; // shows where the image is transparent
    bool asOpacity = false;           // the image's alpha counts, not its colours
    std::optional<Normals> normals;   // in place of the rest
};
QelUVMap QelDescribeUVMap(const QelRenderState& state, const QelMaterial& material);
