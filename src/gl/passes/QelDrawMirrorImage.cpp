#include "gl/passes/QelDrawMirrorImage.h"

std::optional<QelMirrorImage> QelDrawMirrorImage(const QelGLPass&, const QelRenderPasses&) {
    return std::nullopt;
}
