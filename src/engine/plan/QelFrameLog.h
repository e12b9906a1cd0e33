// What the log tells about a frame: its kind, which then stands before every line, and how much
// went to the graphics card.
#pragma once

struct QelBoundRecord;

void QelLogFrameStart(const QelBoundRecord& bound);
void QelLogFrameEnd();
