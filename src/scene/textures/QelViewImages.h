// Documents with several views store their pictures side by side in one image.
#pragma once

#include <vector>

#include "records/QelTextureKey.h"

// The parts of the image with one view each, from left to right. Every other edge between them is
// trimmed, by a fifth of the percentage.
std::vector<QelTextureKey> QelSplitViewImage(const QelTextureKey& image, int count,
                                             float trimPercent);
