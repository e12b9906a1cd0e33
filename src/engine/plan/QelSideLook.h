// What a block of render settings asks to be drawn, one pass for each kind of primitive.
#pragma once

#include "gl/frame/QelRenderMode.h"
#include "records/QelRenderSettings.h"
#include "scene/frame/QelBoundRecord.h"
#include "scene/settings/QelRenderStyles.h"

// The passes for OpenGL, which has none for ray-traced faces and what is drawn over them. `mapSlot`
// is the map that the unlit-texture style shows.
QelSideLook QelCollectSideLook(const QelRenderSettings& settings, int32_t mapSlot,
                               int renderQuality);

// Whether the frame shows volumes, in place of everything else.
bool QelShowsVolume(const QelBoundRecord& bound);
