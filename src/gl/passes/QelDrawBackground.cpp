#include "gl/passes/QelDrawBackground.h"

void QelDrawBackground(const QelGLPass&, float) {}
