#pragma once

struct QelDrawBuffer;
struct QelGLTarget;

// Lays a picture in memory over what OpenGL has drawn so far. It fills the viewport.
// It has bytes and no gaps between its rows.
void QelShowPicture(const QelDrawBuffer& picture, const QelGLTarget& target);
