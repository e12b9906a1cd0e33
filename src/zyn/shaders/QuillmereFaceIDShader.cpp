#include "zyn/shaders/QuillmereFaceIDShader.h"

#include <cstring>

#include "zyn/core/parameters/VertexAttribute.h"
#include "zyn/ray/HitAttributes.h"

namespace ZYN {

float4 getFaceIDColor(const HitAttributes& hit) {
    uint32_t id = 0; // analytic shapes have none
    if (const void* stored = hit.getFaceAttribute(FACE_ID)) std::memcpy(&id, stored, sizeof id);
    id |= 0xFF000000;
    float4 color(0.0f);
    std::memcpy(&color.x, &id, sizeof id);
    return color;
}

ShadedColor QuillmereFaceIDShader::shade(const Ray&, const HitAttributes& hit,
                                         RenderContext&) const {
    return {getFaceIDColor(hit), {1, 1, 1, 0}};
}

} // namespace ZYN
