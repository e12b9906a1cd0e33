#pragma once

#include "zyn/shaders/opengl/TexturedFixedFunction.h"

namespace ZYN {

// Like CompleteOpenGLTextured, with more parameters. Its bump and environment maps can be set, but
// have no effect.
class CompleteOpenGLTexturedBumped final : public TexturedFixedFunction {
    ZYN_ASSET_TYPE(CompleteOpenGLTexturedBumped, Shader)

public:
    CompleteOpenGLTexturedBumped();

    ShadedColor shade(const Ray& ray, const HitAttributes& hit,
                      RenderContext& context) const override;

private:
    float mfBumpScale = 1;
    Ref<Texture> mpBumpTexture;
    Ref<Texture> mpEnvironmentTexture;
};

} // namespace ZYN
