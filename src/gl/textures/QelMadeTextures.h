// Textures that the engine makes itself, each when it is first needed.
#pragma once

#include <cstdint>

#include "gl/errors/QelGLNoObject.h"
#include "records/QelHostFunctions.h"

class QelMadeTextures {
public:
    QelMadeTextures() = default;
    ~QelMadeTextures() { Release(); }
    QelMadeTextures(const QelMadeTextures&) = delete;
    QelMadeTextures& operator=(const QelMadeTextures&) = delete;

    // Smooth noise in 3D that roughens previewed prints.
    uint32_t VolumeNoise();

    // Turns the samples of soft shadows, so that no pattern shows.
    uint32_t ShadowNoise();

    // Sixteen tones that a drawing is hatched with: the host's, or plain greys.
    uint32_t SketchPen(QelShaderProviderCallback provider);

    void Release();

private:
    uint32_t fVolumeNoise = kQelGLNoObject;
    uint32_t fShadowNoise = kQelGLNoObject;
    uint32_t fSketchPen = kQelGLNoObject;
};
