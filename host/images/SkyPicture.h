#pragma once

#include "host/images/ImageFile.h"

// A clear afternoon all around, from straight up in the first row to straight down in the last:
// hills at the horizon, and a low sun.
Image PaintSky(int width, int height);
