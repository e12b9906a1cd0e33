// Draws models finer than the screen, so that their edges are smooth, and lays them over the
// picture. Hit tests can't use it, since keys must not mix.
#pragma once

#include <functional>

#include "overlay/controls/QelControlFrame.h"

struct QelHostOffscreenBuffer;

// The buffer that the host keeps for such models; null when nothing can be drawn into it.
const QelHostOffscreenBuffer* QelFindLentBuffer(const QelControlFrame& frame);

// `draw` starts with an empty picture that has a depth buffer of its own, y upwards, and
// `finer` pixels for each of the screen. The result is shown `pixels` large, with its middle at the
// anchor, over everything else. Without the host's buffer it gets one for the time being.
void QelDrawModelPicture(const QelControlFrame& frame, const float4& anchor, float pixels,
                         const std::function<void(float finer)>& draw);
