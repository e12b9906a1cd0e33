// The common part of the simple shaders: the classic material of real-time graphics.
#pragma once

#include "zyn/ray/ShadedColor.h"

namespace ZYN {

struct HitAttributes;
class PhongBRDF;
struct Ray;
class RenderContext;

// Light from other surfaces. Only camera rays see it.
struct SurroundingLight {
    bool mbReflections = false;
    float4 mReflectivity = {0.4f, 0.4f, 0.4f, 1};
    bool mbInterreflection = false; // one bounce, weighted with the diffuse colour
};

enum SIDES {
    ONE_SIDED, // the normal stays, so that a back face is dark
    TWO_SIDED, // a back face is lit as if it were the front
};

// Lights the hit with the lights of its first collection, and adds the surrounding light.
ShadedColor ShadeFixedFunction(const PhongBRDF& brdf, const SurroundingLight& surrounding,
                               SIDES sides, const Ray& ray, const HitAttributes& hit,
                               RenderContext& context);

} // namespace ZYN
