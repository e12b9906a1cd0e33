#pragma once

#include "zyn/samplers/environment/ColorTexture2DSampler.h"

namespace ZYN {

// How an image represents the view in all directions.
enum ENVIRONMENT_MAPPING : uint32_t {
    MAPPING_LATLONG = 0, // u runs around the y axis, v from its top to its bottom
    MAPPING_ANGULAR = 1, // the distance from the image's centre is the angle from +z
};

// Samples an environment image by the light of its texels.
class EnvTexture2DSampler : public ColorTexture2DSampler {
public:
    float getValue(float u, float v) const override;
    float getSolidAngleFactor(float u, float v) const override;
    float4 getColor(float u, float v) const override;

    // The mapping of the image, and of the square that is sampled.
    void setTextureMapping(uint32_t mapping) { mnTextureMapping = mapping; }
    void setSampleMapping(uint32_t mapping) { mnSampleMapping = mapping; }

    float4 uvToDirection(float u, float v) const;
    float2 directionToUV(const float4& direction) const;
    float getAngularMapFactor(float u, float v) const;
    float getLatLongFactor(float u, float v) const;
    float4 angularMapToDirection(float u, float v) const;
    float2 remapToTexture(float u, float v) const;

    // The position of a unit direction in each kind of image.
    static float2 directionToAngularMap(const float4& direction);

protected:
    uint32_t mnTextureMapping = MAPPING_LATLONG;
    uint32_t mnSampleMapping = MAPPING_LATLONG;
};

} // namespace ZYN
