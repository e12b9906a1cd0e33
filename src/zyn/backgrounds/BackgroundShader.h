#pragma once

#include "zyn/backgrounds/IBackgroundShader.h"
#include "zyn/core/objects/Asset.h"
#include "zyn/core/parameters/ParameterCollection.h"
#include "zyn/ray/ShadedColor.h"

namespace ZYN {

struct Ray;

// A direction drawn at random, and the weight that compensates for the choice: 0 if there is no
// sample.
struct DrawnDirection {
    float4 mDirection;
    float mfWeight = 0;
};

// Base of the backgrounds: the colour of rays that leave the scene, and a light source for code
// that samples it. Render threads call the const operations concurrently.
class BackgroundShader : public Asset,
                         public virtual IBackgroundShader,
                         public ParameterCollection {
    ZYN_ASSET_TYPE(BackgroundShader, Asset)

public:
    BackgroundShader(); // registers "Brightness" and "Background Color"

    // Whether the sample operations below are supported.
    virtual bool supportsImportanceSampling() const { return mbImportanceSampling; }
    virtual bool isConstant() const { return true; } // one colour in every direction
    virtual bool useConstantColor() const { return true; }

    // Called before each render, to follow changes of what the client shows on it.
    virtual void prepare() {}

    // The colour of a ray that left the scene.
    virtual ShadedColor shadeDirection(const Ray& ray) const = 0;

    // A cheaper version for reflections and light samples; unscaled leaves out brightness and tint.
    virtual ShadedColor shadeReflection(const float4& direction, bool unscaled) const = 0;

    // The light that reaches a surface with this normal.
    virtual ShadedColor getDiffuseColor(const float4& /*normal*/) const { return mConstantColor; }

    // Each turns two random numbers into a direction that probably matters: for a diffuse surface,
    // for a highlight around an axis, for anything in front of a surface, and for both lobes of a
    // material.
    virtual DrawnDirection sampleDiffuse(float /*u*/, float /*v*/, const float4& normal) const {
        return {normal};
    }
    virtual DrawnDirection samplePhong(float /*u*/, float /*v*/, const float4& axis,
                                       float /*exponent*/) const {
        return {axis};
    }
    virtual DrawnDirection sampleRadiance(float /*u*/, float /*v*/, const float4& normal) const {
        return {normal};
    }
    virtual DrawnDirection sampleMaterial(float /*u*/, float /*v*/, const float4& normal,
                                          const float4& /*axis*/, float /*exponent*/,
                                          float /*diffuse*/, float /*specular*/) const {
        return {normal};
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
