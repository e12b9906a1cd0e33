// Puts a picture together whose pixels show three views, one in each colour. Each colour has a
// plane, where the pixels are as its own views show them: red, green and blue multiplied by alpha.
#pragma once

#include <array>

#include "zyn/math/IRect2D.h"
#include "zyn/zyn.h"

using QelColorPlanes = std::array<ZYN::Ref<ZYN::IFramebuffer>, 3>; // all have the same size

constexpr int kQelGreenPlane = 1;

// Gives the planes of red and blue a first pass from that of green: a view that a pixel shows in
// red or blue is seen in green close by.
void QelGuessRedAndBlue(const QelColorPlanes& planes, const ZYN::IRect2D& area);

// The tile fills `picture`. What the planes don't hold of it becomes empty.
void QelMixColors(const QelColorPlanes& planes, const ZYN::IRect2D& tile,
                  ZYN::IFramebuffer* picture);
