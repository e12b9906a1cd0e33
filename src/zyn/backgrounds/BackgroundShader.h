#pragma once

#include "zyn/backgrounds/IBackgroundShader.h"
#include "zyn/core/Asset.h"
#include "zyn/core/ParameterCollection.h"
#include "zyn/ray/ShadedColor.h"

namespace ZYN {

struct Ray;

// The base of the backgrounds: the colour of rays that leave the scene, and a light source for
// those that sample it. Render threads call the const operations at the same time.
class BackgroundShader : public Asset,
                         public virtual IBackgroundShader,
                         public ParameterCollection {
    ZYN_ASSET_TYPE(BackgroundShader, Asset)

public:
    BackgroundShader(); // registers "Brightness" and "Background Color"

    // True when the sample operations below can answer.
    virtual bool supportsImportanceSampling() const { return mbImportanceSampling; }
    virtual bool isConstant() const { return true; } // one colour in every direction
    virtual bool useConstantColor() const { return true; }

    // Another name for shadeReflection.
    ShadedColor lookup(const float4& direction, bool unscaled) const {
        return shadeReflection(direction, unscaled);
    }

    // What a ray sees that left the scene.
    virtual ShadedColor shadeDirection(const Ray& ray) const = 0;

    // A cheaper answer for reflections and light samples; unscaled leaves out brightness and tint.
    virtual ShadedColor shadeReflection(const float4& direction, bool unscaled) const = 0;

    // The light that falls on a surface with this normal.
    virtual ShadedColor getDiffuseColor(const float4& /*normal*/) const { return mConstantColor; }

    // Each turns two random numbers into a direction that probably matters, and the weight that
    // makes up for the choice: for a diffuse surface, for a highlight around an axis, for nothing
    // in particular, and for both lobes together. False when there is no sample.
    virtual bool sampleDiffuse(float /*u*/, float /*v*/, const float4& /*normal*/,
                               float4* /*direction*/, float* /*weight*/) const {
        return false;
    }
    virtual bool samplePhong(float /*u*/, float /*v*/, const float4& /*axis*/, float /*exponent*/,
                             float4* /*direction*/, float* /*weight*/) const {
        return false;
    }
    virtual void sampleRadiance(float /*u*/, float /*v*/, const float4& /*normal*/,
                                float4* /*direction*/, float* /*weight*/) const {}
    virtual bool sampleMaterial(float /*u*/, float /*v*/, const float4& /*normal*/,
                                const float4& /*axis*/, float /*exponent*/, float /*diffuse*/,
                                float /*specular*/, float4* /*direction*/,
                                float* /*weight*/) const {
        return false;
    }

    void setTint(const ShadedColor& tint);

    // The colour of a constant background, with brightness and tint.
    const ShadedColor& getConstantColor() const { return mConstantColor; }

    // Derives the two colours below from the parameters.
    void parameterChanged(int index) override;

protected:
    float mfBrightness = 1;
    ShadedColor mTint = {{1, 1, 1, 0}, {1, 1, 1, 0}};
    ShadedColor mConstantColor;
    float4 mBackgroundColor = {0.7f, 0.7f, 0.7f, 1};
    ShadedColor mBackdropColor; // shines through the texels of an image that aren't opaque
    bool mbUseConstantColor = true;
    bool mbImportanceSampling = false;
    bool mbDeriveHarmonics = true;
    float mHarmonics[3][16] = {}; // diffuse irradiance: one matrix for each of red, green, blue
};

} // namespace ZYN
