// Copies one view into a picture that mixes several. Each function takes the pixels that its kind
// of picture shows of the view. Picture and view hold bytes in the same order of channels, and
// begin with the same row; views are numbered from the rightmost.
#pragma once

#include "records/QelDrawBuffer.h"

// Which pixels of a view the picture shows, as QelViewShare tells it.
uint64_t QelFindShownPixels(uint32_t stereoType, int number, const QelRect& viewArea,
                            const QelRect& renderArea);

// For red and cyan glasses: red is the left eye's.
void QelTakeAnaglyphColors(QelDrawBuffer& picture, const QelDrawBuffer& view, bool isLeftEye);

// Even rows are the left eye's, counted from the top of the render area.
void QelTakeRows(QelDrawBuffer& picture, const QelDrawBuffer& view, bool isLeftEye);

// An Alioscopy screen sends neighbouring colours in eight directions. Takes the views one after the
// other from 0 on, into an empty picture that is complete after the last.
void QelTakeAlioscopyColors(QelDrawBuffer& picture, const QelDrawBuffer& view, int number);

// Below each lens of a sheet lies one column of each view. The view's tile begins at a lens and may
// be wider than the picture's; a column is the mean of all that the view shows in a lens's width.
void QelTakeLensColumns(QelDrawBuffer& picture, const QelDrawBuffer& view, int number, int count);

// All of the view, from a column of the picture on.
void QelTakeStrip(QelDrawBuffer& picture, const QelDrawBuffer& view, int firstColumn,
                  bool mirrored);
