#pragma once

#include "zyn/core/objects/Ref.h"
#include "zyn/core/parameters/Texture.h"
#include "zyn/core/parameters/VertexAttribute.h"
#include "zyn/ray/Shader.h"
#include "zyn/shaders/opengl/FixedFunctionShading.h"

namespace ZYN {

// Base of the two-sided Phong materials with an optional image for the diffuse colour. Subclasses
// name the parameters.
class TexturedFixedFunction : public Shader {
public:
    uint32_t getRequiredAttributes() const override { return VERTEX_NORMAL | VERTEX_TEXCOORD0; }

protected:
    // `footprint` is the width of the ray's cone in texture coordinates.
    ShadedColor shadeWithFootprint(float footprint, const Ray& ray, const HitAttributes& hit,
                                   RenderContext& context) const;

    float4 mDiffuse = {1, 1, 1, 1};
    float4 mSpecular = {0.2f, 0.2f, 0.2f, 1};
    float4 mAmbient = {0, 0, 0, 1};
    float mfShininess = 25;
    Ref<Texture> mpDiffuseTexture;
    SurroundingLight mSurrounding;
};

} // namespace ZYN
