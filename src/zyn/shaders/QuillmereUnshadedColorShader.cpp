#include "zyn/shaders/QuillmereUnshadedColorShader.h"

#include "zyn/ray/HitAttributes.h"

namespace ZYN {

QuillmereUnshadedColorShader::QuillmereUnshadedColorShader() {
    addFloatParameter("ConstantColor", &mColor.x, 4, HINT_COLOR_RGBA);
    addBoolParameter("UseVertexColor", &mbUseVertexColor);
}

ShadedColor QuillmereUnshadedColorShader::shade(const Ray&, const HitAttributes& hit,
                                                RenderContext&) const {
    return ShadedColor::fromRGBA(mbUseVertexColor ? hit.mColor0 : mColor);
}

} // namespace ZYN
