#pragma once

class QelCgShader;
struct QelEffectFrame;
struct QelEffectTile;

// Sets those of the values that programs of a drawn style know by name, and that this one reads.
void QelSetEffectUniforms(QelCgShader* program, const QelEffectFrame& frame,
                          const QelEffectTile& tile);
