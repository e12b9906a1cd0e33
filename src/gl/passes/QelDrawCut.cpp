#include "gl/passes/QelDrawCut.h"

void QelDrawCut(const QelGLPass&) {}
