// One image of the host on the graphics card. Everything that shows the image shares it, so an
// update reaches all at once.
#pragma once

#include <cstdint>
#include <optional>

#include "gl/errors/QelGLNoObject.h"
#include "math/matrix/QelMatrix.h"
#include "records/QelDrawBuffer.h"
#include "records/QelMapType.h"
#include "records/QelTextureKey.h"

struct QelGLSupports;
struct QelHostImage;
struct QelRenderState;
class QelTextureLevels;
struct QelTextureMatProp;
struct QelTextureRequest;

// A rectangle of an image, in texture coordinates.
struct QelTextureChunk {
    float uMin = 0, uMax = 1, vMin = 0, vMax = 1;
    bool operator==(const QelTextureChunk&) const = default;
};

// Which image, and how it will be shown.
struct QelTextureWish {
    QelTextureKey key = {};
    QelMapType slot = QelDiffuseMap;
    std::optional<QelTextureChunk> chunk = {}; // all that will be seen of it
    int strip = 0;                             // of an image that holds several views side by side
    int stripCount = 1;
};

class QelGLCachedTexture {
public:
    explicit QelGLCachedTexture(const QelTextureWish& wish) : fWish(wish) {}
    ~QelGLCachedTexture();
    QelGLCachedTexture(const QelGLCachedTexture&) = delete;
    QelGLCachedTexture& operator=(const QelGLCachedTexture&) = delete;

    const QelTextureWish& Wish() const { return fWish; }

    // Fetches the image, or only what the host says has changed in it. False when the host refuses:
    // what was there before stays. Throws ExceptionOGL when the card has no room. `levels` makes
    // the smaller copies.
    bool Load(const QelRenderState& state, const QelGLSupports& supports, QelTextureLevels* levels);

    // All that follows is valid after the first successful Load().
    uint32_t GLID() const { return fTexture; }
    int Width() const { return fWidth; } // in pixels
    int Height() const { return fHeight; }
    // Of the host's image, or of its strip. The texture may be smaller.
    QelImageSize SourceSize() const { return fSourceSize; }
    uint64_t Bytes() const;

    // An environment, more and more blurred from slice to slice. Other images have none.
    uint32_t Pyramid() const { return fPyramid; }

    // From the texture coordinates of a mesh to those of this texture, in a slot that shows it.
    QelSSEMatrix Placement(const QelTextureMatProp& map) const;

    // The heights of a bump map: their mean, and how far they reach from it.
    float Mean() const { return fMean; }
    float HalfRange() const { return fHalfRange; }

private:
    void FindPart(const QelImageSize& whole);
    void AskForPart(QelTextureRequest* request, const QelImageSize& whole,
                    const QelGLSupports& supports);
    void Replace(const QelHostImage& image, QelTextureLevels* levels);

    const QelTextureWish fWish;
    QelTextureChunk fLoaded; // what is here of the image: a strip, or the chunk with some room
    uint32_t fTexture = kQelGLNoObject;
    uint32_t fPyramid = kQelGLNoObject;
    int fWidth = 0, fHeight = 0;
    QelImageSize fSourceSize = {};
    float fHalfRange = 0.5f, fMean = 0.5f;
};

// Whether one texture can serve both wishes.
bool QelSameTexture(const QelTextureWish& a, const QelTextureWish& b);

// The bytes that the whole image will take on the card, as the host says; 0 when there is none.
uint64_t QelAskTextureBytes(const QelTextureWish& wish, const QelRenderState& state,
                            const QelGLSupports& supports);
