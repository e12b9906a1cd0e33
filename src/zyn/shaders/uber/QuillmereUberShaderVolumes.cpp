// Smoke and fog between a hit and the ray's origin.
#include <algorithm>
#include <cmath>
#include <vector>

#include "zyn/geometry/Volume.h"
#include "zyn/lighting/LightCollection.h"
#include "zyn/lighting/PhongBRDF.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"

namespace ZYN {
namespace {

constexpr float kStep = 0.0005f; // in units of the world

// Beyond about 8000 units the steps grow with the distance.
constexpr float kMaxSteps = 1 << 24;

constexpr float kThinnest = 0.001f; // density that shows

struct PlacedVolume {
    const Volume* mpVolume;
    Matrix4 mToUnitCube;
};

std::vector<PlacedVolume> volumesAround(const Ray& ray) {
    std::vector<PlacedVolume> volumes;
    for (const TransformedGeometry* mesh : ray.mContaining)
        if (const auto* volume = dynamic_cast<const Volume*>(mesh->getGeometryUserRef()))
            volumes.push_back({volume, mesh->getInverse()});
    return volumes;
}

// The light scattered towards the viewer at a point inside the volume.
float4 scatteredLight(const ShadingPoint& point, const float4& color, bool shadows) {
    PhongBRDF brdf;
    brdf.mDiffuse = {color.x, color.y, color.z, 1};
    brdf.mSpecular = float4(0.0f);
    float4 sum(0.0f);
    if (!point.mHit.mpLightCollection) return sum;
    for (const Light* light : *point.mHit.mpLightCollection)
        light->integrate(point, brdf, shadows, &sum);
    return sum;
}

} // namespace

// Steps from the hit towards the viewer, and blends each step over what is behind it.
ShadedColor QuillmereUberShader::shadeVolumes(const ShadedColor& surface, const Ray& ray,
                                              const HitAttributes& hit,
                                              RenderContext& context) const {
    if (ray.mContaining.empty()) return surface;
    const std::vector<PlacedVolume> volumes = volumesAround(ray);
    const float4 way = ray.mOrigin - hit.mPosition;
    const float distance = length(way);
    if (volumes.empty() || !(distance > 0) || !std::isfinite(distance)) return surface;

    const float4 direction = way * (1 / (distance + 1e-10f));
    const float step = std::max(kStep, distance / kMaxSteps);
    const auto steps = static_cast<int>(std::ceil(distance / step));
    Ray crossing = ray;
    crossing.mpHit = nullptr; // in front of the surface, which hides lights from the smoke
    const ShadingPoint start = {
        hit.mPosition, hit.mNormal, hit.mGeometricNormal, ray.viewVector(), crossing, hit, context};
    float4 seen = surface.toRGBA();
    bool crossed = false;
    for (int i = 0; i < steps; ++i) {
        const float4 position = hit.mPosition + direction * (step * static_cast<float>(i));
        for (const PlacedVolume& placed : volumes) {
            const float4 sample = placed.mpVolume->sample(placed.mToUnitCube * position);
            if (sample.w < kThinnest) continue;
            crossed = true;
            const float opacity = sample.w * step;
            if (placed.mpVolume->isUnlit()) {
                seen += float4(sample.x, sample.y, sample.z, 1) * opacity;
                seen.w = std::min(seen.w, 1.0f);
                continue;
            }
            const float4 light =
                scatteredLight(start.movedTo(position), sample, placed.mpVolume->mbShadowed);
            seen = overRGBA({light.x, light.y, light.z, std::min(opacity, 1.0f)}, seen);
        }
    }
    if (!crossed) return surface;
    ShadedColor result = ShadedColor::fromRGBA(seen);
    result.mbDispersive = surface.mbDispersive;
    return result;
}

} // namespace ZYN
