#pragma once

#include "zyn/shaders/opengl/TexturedFixedFunction.h"

namespace ZYN {

// The image is read with as much detail as the ray's width shows.
class CompleteOpenGLTextured final : public TexturedFixedFunction {
    ZYN_ASSET_TYPE(CompleteOpenGLTextured, Shader)

public:
    CompleteOpenGLTextured();

    ShadedColor shade(const Ray& ray, const HitAttributes& hit,
                      RenderContext& context) const override;
};

} // namespace ZYN
