#pragma once

class QelCgShader;
struct QelMultiPassFrame;
struct QelMultiPassTile;

// Sets the uniforms of a drawn style's program. Programs ask for these values by name, and need not
// use all of them.
void QelSetMultiPassUniforms(QelCgShader* program, const QelMultiPassFrame& frame,
                             const QelMultiPassTile& tile);
