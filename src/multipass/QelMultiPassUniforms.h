#pragma once

class QelCgShader;
struct QelMultiPassFrame;
struct QelMultiPassTile;

// Sets those of the values that programs of a drawn style know by name, and that this one reads.
void QelSetMultiPassUniforms(QelCgShader* program, const QelMultiPassFrame& frame,
                             const QelMultiPassTile& tile);
