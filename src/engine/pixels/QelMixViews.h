// Copies one view into a picture that mixes several. Each function takes the pixels that its kind
// of picture shows of the view. Picture and view hold bytes in the same order of channels, and
// begin with the same row; views are numbered from the rightmost.
#pragma once

#include <cstdint>
#include <vector>

#include "records/QelDrawBuffer.h"

// For red and cyan glasses: red is the left eye's.
void QelTakeAnaglyphColors(QelDrawBuffer& picture, const QelDrawBuffer& view, bool isLeftEye);

void QelTakeRows(QelDrawBuffer& picture, const QelDrawBuffer& view, bool isLeftEye);

// Takes the views of an Alioscopy screen one after the other from 0 on. The picture is complete
// after the last; until then `opacities` keeps those of its colours.
void QelTakeAlioscopyColors(QelDrawBuffer& picture, const QelDrawBuffer& view, int number,
                            std::vector<uint8_t>& opacities);

// Below each lens of a sheet lies one column of each view. The view's tile begins at a lens and may
// be wider than the picture's; a column is the mean of all that the view shows in a lens's width.
void QelTakeLensColumns(QelDrawBuffer& picture, const QelDrawBuffer& view, int number, int count);

// All of the view, from a column of the picture on.
void QelTakeStrip(QelDrawBuffer& picture, const QelDrawBuffer& view, int firstColumn,
                  bool mirrored);
