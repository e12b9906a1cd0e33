// Works on the host's pixel buffer: its layout, and how layers are put together in it.
#pragma once

#include "records/QelDrawBuffer.h"

// Whether the buffer wants floats and has room for them. Otherwise it gets bytes.
bool QelHoldsFloats(const QelDrawBuffer& buffer);

// Makes a buffer of bytes dense: its rows follow each other without gaps, in the order they had.
// Rows of floats stay as they are.
void QelPackRows(QelDrawBuffer& buffer);

// Transparent black, in dense rows. Nothing happens without pixels.
void QelFillEmpty(QelDrawBuffer& buffer);

// The same buffer with its rows from the top down, as the ray tracer fills them. Puts the picture
// the host's way up at its end.
class QelTopDownRows {
public:
    explicit QelTopDownRows(QelDrawBuffer& buffer);
    ~QelTopDownRows();
    QelTopDownRows(const QelTopDownRows&) = delete;
    QelTopDownRows& operator=(const QelTopDownRows&) = delete;

private:
    QelDrawBuffer& fBuffer;
    const bool fBottomUp;
};

// Lays `near` over `far`. Both have the same tile and bits per pixel, but each its own order of
// channels.
void QelLayOver(QelDrawBuffer& far, const QelDrawBuffer& near);
