// Where the ground lies under the scene, and how the grid divides it.
#pragma once

#include <optional>

#include "math/float4.h"
#include "records/QelBoundingBox9.h"
#include "records/QelTypes.h"

class QelGLCamera;
struct QelPrintSettings;
struct QelRenderState;
struct QelScene;

struct QelGround {
    float4 origin; // under the middle of the scene
    float4 normal;
    int v;      // the world's axis along which the grid's second one runs; the first is x
    float cell; // world units
    float tick; // of a ruler, in cells
    bool below; // the camera is

    // What the printer can fill, in world units along the world's axes; x 0: there is no 3D print.
    QelVector3 volume;
    bool showsVolume;

    bool IsPrintPlate() const { return volume.x > 0; }
};

// The build volume as a box over the plate, whose sizes are multiplied by the factors.
QelBoundingBox9 QelBuildVolumeBox(const QelGround& ground, const QelVector3& factors = {1, 1, 1});

// `print` may be null. None when the document has no usable scale.
std::optional<QelGround> QelFindGround(const QelGLCamera& camera, const QelScene& scene,
                                       const QelRenderState& state, const QelPrintSettings* print);
