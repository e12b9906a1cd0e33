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
    // It marks something, and isn't there itself: the ground doesn't mirror it, and other surfaces
    // take no light from it.
    const bool gathers = ray.getKind() == RAY_SEES && ray.getCounter(COUNT_DIFFUSE) > 0;
    const bool isThere = !ray.mnInGround && !gathers;
    const ShadedColor color =
        isThere ? ShadedColor::fromRGBA(mbUseVertexColor ? hit.mColor0 : mColor) : ShadedColor();
    if (color.isOpaque() || ray.getKind() != RAY_SEES || ray.mbOnlySurface) return color;
    return ShadedColor::over(color, context.lookBehind(ray, hit.mPosition));
}

} // namespace ZYN
