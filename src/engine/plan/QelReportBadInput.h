#pragma once

struct QelBoundRecord;

// Tells the log which of the values that the camera is made of can't be right: one that isn't
// finite, or beyond 1e20. The frame goes on.
void QelReportBadInput(const QelBoundRecord& bound);
