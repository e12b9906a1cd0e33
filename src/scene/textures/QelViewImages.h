// A document with several views holds their pictures side by side in one image.
#pragma once

#include <vector>

#include "records/QelTextureKey.h"

// The parts of the image that hold one view each, from left to right. Every other edge between two
// of them is trimmed, by a fifth of the percentage.
std::vector<QelTextureKey> QelSplitViewImage(const QelTextureKey& image, int count,
                                             float trimPercent);
