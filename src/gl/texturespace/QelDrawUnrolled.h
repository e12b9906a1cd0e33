// The styles that show how the faces lie in a texture: as wireframe, as dots, in one colour, in the
// colours of their normals, or white under a lamp of its own.
#pragma once

struct QelPassInput;
struct QelSideLook;

void QelDrawUnrolled(const QelPassInput& pass, const QelSideLook& side);
