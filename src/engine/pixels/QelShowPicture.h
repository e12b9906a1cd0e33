#pragma once

struct QelDrawBuffer;
struct QelGLTarget;

// Lays a picture in memory over what OpenGL has drawn so far. It fills the viewport. The picture
// has 8-bit channels.
void QelShowPicture(const QelDrawBuffer& picture, const QelGLTarget& target);
