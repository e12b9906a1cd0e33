#include "zyn/shaders/QuillmereUnshadedColorShader.h"

#include "zyn/ray/HitAttributes.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {

QuillmereUnshadedColorShader::QuillmereUnshadedColorShader() {
    addFloatParameter("ConstantColor", &mColor.x, 4, HINT_COLOR_RGBA);
    addBoolParameter("UseVertexColor", &mbUseVertexColor);
}

ShadedColor QuillmereUnshadedColorShader::shade(const Ray& ray, const HitAttributes& hit,
                                                RenderContext& context) const {
    if (ray.getKind() == RAY_EMISSION) return ShadedColor::fromRGBA({0, 0, 0, 1});
    // It marks something, and isn't there itself.
    if (ray.mnInGround) return context.lookBehind(ray, hit.mPosition);
    const ShadedColor color = ShadedColor::fromRGBA(mbUseVertexColor ? hit.mColor0 : mColor);
    if (color.isOpaque() || ray.getKind() != RAY_SEES) return color;
    const ShadedColor behind = context.lookBehind(ray, hit.mPosition);
    // Other surfaces take no light from it.
    return ray.getCounter(COUNT_DIFFUSE) > 0 ? behind : ShadedColor::over(color, behind);
}

} // namespace ZYN
