#pragma once

#include "zyn/core/Ref.h"
#include "zyn/core/Texture.h"
#include "zyn/core/VertexAttribute.h"
#include "zyn/ray/Shader.h"
#include "zyn/shaders/opengl/FixedFunctionShading.h"

namespace ZYN {

// Like CompleteOpenGLTextured, with more parameters. Its bump and environment maps can be set, and
// don't change the picture.
class CompleteOpenGLTexturedBumped final : public Shader {
    ZYN_ASSET_TYPE(CompleteOpenGLTexturedBumped, Shader)

public:
    CompleteOpenGLTexturedBumped();

    ShadedColor shade(const Ray& ray, const HitAttributes& hit,
                      RenderContext& context) const override;
    uint32_t getRequiredAttributes() const override { return VERTEX_NORMAL | VERTEX_TEXCOORD0; }

private:
    float4 mDiffuse = {1, 1, 1, 1};
    float4 mSpecular = {0.2f, 0.2f, 0.2f, 1};
    float4 mAmbient = {0, 0, 0, 1};
    float mfShininess = 25;
    SurroundingLight mSurrounding;
    float mfBumpScale = 1;
    Ref<Texture> mpDiffuseTexture;
    Ref<Texture> mpBumpTexture;
    Ref<Texture> mpEnvironmentTexture;
};

} // namespace ZYN
