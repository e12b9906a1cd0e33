#include "gl/materials/QelFlatColorBinder.h"

#include "gl/cache/QelGLCacher.h"

namespace {

float4 ColorOf(const QelPassInput& pass, const QelRenderMode& mode) {
    // Cuts the ray-traced image behind it out of the frame.
    if (mode.shading == k3DStyleRaytraceOverlay)
        return {0, 0, 0, pass.target.keepsTransmittance ? 1.0f : 0.0f};
    return {mode.color.x, mode.color.y, mode.color.z, mode.opacity};
}

} // namespace

QelFlatColorBinder::QelFlatColorBinder(const QelPassInput& pass, const QelRenderMode& mode)
    : QelProgramBinder(pass, mode, pass.caches.Shaders().ConstantColor()) {
    if (!fProgram) return;
    fProgram->Set(fProgram->Find(QelCgStage::kFragment, "constantColor"), ColorOf(pass, mode));
}
