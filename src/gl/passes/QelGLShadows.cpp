#include "gl/passes/QelGLShadows.h"

void QelGLShadows::Update(const QelGLPass&) {}

void QelGLShadows::Invalidate() {}

void QelGLShadows::Release() {}
