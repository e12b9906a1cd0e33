// What is seen behind the scene: a picture, or its surroundings.
#pragma once

#include "gl/frame/QelPassInput.h"

void QelDrawBackground(const QelPassInput& pass, float opacity);
