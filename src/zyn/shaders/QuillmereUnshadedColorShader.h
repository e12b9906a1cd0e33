#pragma once

#include "zyn/core/parameters/VertexAttribute.h"
#include "zyn/shaders/BaseRayTracingShader.h"

namespace ZYN {

// A single colour, or the mesh's vertex colours, without lighting. The colour's alpha is the
// opacity, with which it lies over what is behind. The record's parent is Shader, so this isn't a
// ray-tracing shader to clients.
class QuillmereUnshadedColorShader final : public BaseRayTracingShader {
    ZYN_ASSET_TYPE(QuillmereUnshadedColorShader, Shader)

public:
    QuillmereUnshadedColorShader();

    ShadedColor shade(const Ray& ray, const HitAttributes& hit,
                      RenderContext& context) const override;
    bool isMark() const override { return true; }
    uint32_t getRequiredAttributes() const override {
        return VERTEX_NORMAL | VERTEX_TANGENT | VERTEX_BINORMAL | VERTEX_TEXCOORD0;
    }

private:
    float4 mColor = {1, 1, 1, 1};
    bool mbUseVertexColor = false;
};

} // namespace ZYN
