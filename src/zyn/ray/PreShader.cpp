#include "zyn/ray/PreShader.h"

#include "zyn/core/Trace.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/shaders/Shader.h"

namespace ZYN {

float4 PreShader::getEmissiveColorAt(uint32_t face, float2 uv, float footprint,
                                     const float4& hitPoint, RenderContext& context) const {
    HitAttributes hit;
    preShade(face, {uv.x, uv.y, 1 - (uv.x + uv.y), 0}, hitPoint, &hit);
    if (!mpShader) {
        ZYN_QEL_ASSERT(false, "Shader is missing (NULL)");
        return float4(0.0f);
    }
    return mpShader->getEmission(hit.texCoord(), footprint, hit, context);
}

} // namespace ZYN
