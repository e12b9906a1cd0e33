// Draws models finer than the screen, so that their edges are smooth, and lays them over the
// picture. The host lends the buffer for it.
#pragma once

#include <functional>

#include "overlay/controls/QelControlFrame.h"

// Whether the host has lent one. Hit tests have no use for it: their colours must not mix.
bool QelCanDrawModelPicture(const QelControlFrame& frame);

// `draw` fills the whole of an empty picture with its own depth, y upwards. It is shown `pixels`
// large, with its middle at the anchor, over everything else.
void QelDrawModelPicture(const QelControlFrame& frame, const float4& anchor, float pixels,
                         const std::function<void()>& draw);
