// What is seen behind the scene: a picture, or its surroundings.
#pragma once

#include "gl/frame/QelGLPass.h"

void QelDrawBackground(const QelGLPass& pass, float opacity);
