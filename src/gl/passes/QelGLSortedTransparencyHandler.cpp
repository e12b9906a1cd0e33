#include "gl/passes/QelGLSortedTransparencyHandler.h"

bool QelGLSortedTransparencyHandler::Serves(const QelGLPass&, const QelRenderMode&) const {
    return false;
}

void QelGLSortedTransparencyHandler::Draw(const QelGLPass&, const QelRenderMode&,
                                          const QelFaceFilter&) {}

void QelGLSortedTransparencyHandler::RequestSort() {}

void QelGLSortedTransparencyHandler::Release() {}
