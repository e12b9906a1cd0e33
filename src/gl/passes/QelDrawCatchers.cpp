#include "gl/passes/QelDrawCatchers.h"

void QelDrawCatchers(const QelGLPass&, const QelRenderPasses&, const QelMirrorImage*) {}
