#pragma once

#include "zyn/core/Ref.h"
#include "zyn/core/Texture.h"
#include "zyn/core/VertexAttribute.h"
#include "zyn/ray/Shader.h"
#include "zyn/shaders/opengl/FixedFunctionShading.h"

namespace ZYN {

// A two-sided Phong material whose diffuse colour may come from an image.
class CompleteOpenGLTextured final : public Shader {
    ZYN_ASSET_TYPE(CompleteOpenGLTextured, Shader)

public:
    CompleteOpenGLTextured();

    ShadedColor shade(const Ray& ray, const HitAttributes& hit,
                      RenderContext& context) const override;
    uint32_t getRequiredAttributes() const override { return VERTEX_NORMAL | VERTEX_TEXCOORD0; }

private:
    float4 mDiffuse = {1, 1, 1, 1};
    float4 mSpecular = {0.2f, 0.2f, 0.2f, 1};
    float4 mAmbient = {0.1f, 0.1f, 0.1f, 1};
    float mfShininess = 25;
    Ref<Texture> mpDiffuseTexture;
    SurroundingLight mSurrounding;
};

} // namespace ZYN
