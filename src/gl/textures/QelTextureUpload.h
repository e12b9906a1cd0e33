// Uploads images into new textures. The texture that is bound stays bound.
#pragma once

#include <cstdint>

struct QelHostImage;
class QelTextureLevels;

struct QelTextureFinish {
    QelTextureLevels* levels = nullptr; // for what is shown smaller than it is; null: for others
    // Beyond the borders; otherwise the border goes on.
    bool repeatsAcross = true;
    bool repeatsUpwards = true;
};

// A new texture. Throws ExceptionOGL when the card has no room.
uint32_t QelUploadTexture(const QelHostImage& image, const QelTextureFinish& finish = {});

// Puts a part of an image where it belongs in the texture of the whole, which had the same
// `levels`.
void QelUpdateTexture(uint32_t texture, const QelHostImage& part, QelTextureLevels* levels);

// The mean of the first channel in memory, from 0 to 1, as a smaller copy of a mipmapped texture
// shows it.
float QelMeasureMean(uint32_t texture);

// The name is kQelGLNoObject afterwards; one that is so already stays.
void QelDeleteTexture(uint32_t* texture);
