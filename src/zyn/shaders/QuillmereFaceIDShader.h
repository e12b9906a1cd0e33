#pragma once

#include "zyn/ray/Shader.h"

namespace ZYN {

// The face's value in its mesh's FACE_ID stream, encoded for an image of ids: the first lane has
// the bits of the 32-bit value with its top byte set. Many of these are NaN: only copy such a
// colour, never calculate with it.
float4 getFaceIDColor(const HitAttributes& hit);

// Shows which face each pixel belongs to. Clients render it into a float framebuffer and read the
// first 32 bits of every pixel.
class QuillmereFaceIDShader final : public Shader {
    ZYN_ASSET_TYPE(QuillmereFaceIDShader, Shader)

public:
    ShadedColor shade(const Ray& ray, const HitAttributes& hit,
                      RenderContext& context) const override;
    uint32_t getRequiredAttributes() const override { return 0; }
};

} // namespace ZYN
