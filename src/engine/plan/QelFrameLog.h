// Logs the start and end of a frame. In between, every line begins with the kind of the frame; at
// the end comes how much data went to the graphics card.
#pragma once

struct QelBoundRecord;

void QelLogFrameStart(const QelBoundRecord& bound);
void QelLogFrameEnd();
