#include "gl/volume/QelGLVolumeRenderer.h"

void QelGLVolumeRenderer::Draw(const QelGLPass&, const QelRenderMode&) {}

void QelGLVolumeRenderer::Invalidate() {}

void QelGLVolumeRenderer::Release() {}
