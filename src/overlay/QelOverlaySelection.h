// The cages round what is selected, and round the mesh under the pointer.
#pragma once

#include "overlay/controls/QelControlFrame.h"
#include "overlay/styles/QelControlStyles.h"
#include "overlay/widgets/axis/QelAxisWidget.h"

// Returns where the handles of the last one lie.
std::optional<QelAxisReport> QelDrawSelection(const QelControlFrame& frame,
                                              const QelControlStyles& styles);

// A coloured frame round the whole view.
void QelDrawHighlightBoundary(const QelControlFrame& frame);

// Marks the point that other views are centred on.
void QelDrawCrosshair(const QelControlFrame& frame);
