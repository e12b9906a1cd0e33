// The styles that show how the faces lie in a texture: as wireframe, as dots, in one colour, or in
// the colours of their normals.
#pragma once

struct QelPassInput;
struct QelSideLook;

void QelDrawUnrolled(const QelPassInput& pass, const QelSideLook& side);
