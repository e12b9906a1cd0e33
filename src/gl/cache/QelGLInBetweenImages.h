// Backgrounds for views that the host has no picture of. The folder that makes them is a higher
// one, so this is only its interface.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

struct QelTextureKey;

struct QelGLInBetweenImage {
    uint32_t texture;
    int width, height;
};

class QelGLInBetweenImages {
public:
    virtual ~QelGLInBetweenImages() = default;

    // The picture at a position from 0, the first of the host's, to 1, the last. Each level halves
    // the size. The texture has its bottom row first, and stays with its maker until
    // SourceImagesChanged().
    virtual std::optional<QelGLInBetweenImage> GetImage(std::span<const QelTextureKey> sources,
                                                        float position, int level) = 0;

    // The host has other pictures now.
    virtual void SourceImagesChanged() = 0;
};
