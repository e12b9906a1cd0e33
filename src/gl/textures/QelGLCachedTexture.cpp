#include "gl/textures/QelGLCachedTexture.h"

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/context/QelGLSupports.h"
#include "gl/textures/QelHostImage.h"
#include "gl/textures/QelImagePyramid.h"
#include "gl/textures/QelTextureUpload.h"
#include "math/views/QelViewMatrices.h"
#include "records/QelRenderState.h"
#include "records/QelTextureMatProp.h"
#include "scene/material/QelTextureKeys.h"
#include "scene/textures/QelTextureRequests.h"

namespace {

// What the host converts in its own way, or what needs more than the image itself.
enum class Kind { kPicture, kNumbers, kSurroundings, kLight };

Kind KindOf(QelMapType slot) {
    if (slot == QelBumpMap || slot == QelNormalMap) return Kind::kNumbers;
    if (slot == QelSphereEnvironmentMap) return Kind::kSurroundings;
    return slot == QelImageBasedLightingMap ? Kind::kLight : Kind::kPicture;
}

// What is shown smaller than it is would flicker. Surroundings come in blurred copies anyway.
bool IsMipmapped(const QelTextureWish& wish) { return KindOf(wish.slot) <= Kind::kNumbers; }

uint64_t WithMipmaps(const QelTextureWish& wish, uint64_t bytes) {
    return IsMipmapped(wish) ? bytes + bytes / 3 : bytes;
}

bool HasPyramid(const QelTextureWish& wish) {
    const Kind kind = KindOf(wish.slot);
    return (kind == Kind::kSurroundings || kind == Kind::kLight) && wish.stripCount == 1 &&
           !wish.chunk;
}

QelTextureRequest RequestFor(const QelTextureWish& wish, const QelRenderState& state,
                             const QelGLSupports& supports) {
    QelTextureRequest request = QelBuildTextureRequest(wish.key, &state, 8, 0);
    request.mapSlot = wish.slot;
    request.roundToPowerOfTwo = !supports.fNonPowerOfTwoTextures;
    request.maxTexWidth = supports.fMaxTextureWidth;
    request.maxTexHeight = supports.fMaxTextureHeight;
    request.widthDivisor = supports.fXTextureShrinkFactor;
    request.heightDivisor = supports.fYTextureShrinkFactor;
    if (wish.stripCount > 1) {
        request.horizontalSubRects = wish.stripCount;
        request.verticalSubRects = 1;
        request.subRectIndex = wish.strip;
    }
    return request;
}

// Snaps outwards to whole pixels of an image of `size`, so that the part fits exactly. What reaches
// beyond the image sees it again, and so needs all of it.
void TakePart(float from, float to, float room, int32_t size, float* low, float* high) {
    if (from < 0 || to > 1) return;
    const float pixels = float(std::max(size, 1));
    *low = std::floor(std::clamp(from - room, 0.0f, 1.0f) * pixels) / pixels;
    *high = std::ceil(std::clamp(to + room, 0.0f, 1.0f) * pixels) / pixels;
}

bool HasExtent(const QelTextureChunk& chunk) {
    return chunk.uMin < chunk.uMax && chunk.vMin < chunk.vMax;
}

} // namespace

bool QelSameTexture(const QelTextureWish& a, const QelTextureWish& b) {
    return a.key.fQuillmereID == b.key.fQuillmereID && KindOf(a.slot) == KindOf(b.slot) &&
           a.strip == b.strip && a.stripCount == b.stripCount && a.chunk == b.chunk &&
           QelTextureKeyEquals(a.key, b.key);
}

uint64_t QelAskTextureBytes(const QelTextureWish& wish, const QelRenderState& state,
                            const QelGLSupports& supports) {
    const std::optional<QelTextureSize> size =
        QelCallGetTextureSize(RequestFor(wish, state, supports));
    return size ? WithMipmaps(wish, size->bytes) : 0;
}

uint64_t QelGLCachedTexture::Bytes() const {
    return WithMipmaps(fWish, 4 * uint64_t(fWidth) * uint64_t(fHeight));
}

QelGLCachedTexture::~QelGLCachedTexture() {
    QelDeleteTexture(&fTexture);
    QelDeleteTexture(&fPyramid);
}

bool QelGLCachedTexture::Load(const QelRenderState& state, const QelGLSupports& supports,
                              QelTextureLevels* levels) {
    if (!IsMipmapped(fWish)) levels = nullptr;
    QelTextureRequest request = RequestFor(fWish, state, supports);
    const std::optional<QelTextureSize> answer = QelCallGetTextureSize(request);
    if (!answer) {
        QelLogPrint("ERROR in texture size request! Texture %d, layer '%s'\n", int(fWish.slot),
                    fWish.key.name);
        return false;
    }
    const QelTextureResponse& size = answer->response;
    fSourceSize = fWish.stripCount > 1 ? size.stripSize : size.wholeSize;
    if (fWish.chunk || fWish.stripCount > 1) AskForPart(&request, size.wholeSize, supports);

    // The host counts in its own pixels what was painted, so only a texture that has the same ones
    // can take it alone.
    const bool takesParts = fTexture != kQelGLNoObject && !fWish.chunk && fWish.stripCount == 1 &&
                            size.wholeSize.width == fWidth && size.wholeSize.height == fHeight;
    request.forceFullUpdate = !takesParts;
    const std::optional<QelHostImage> image = QelFetchHostImage(request);
    if (!image) {
        QelLogPrint(
            "!!!!!!!!!!!!!!!!! ERROR: LOADING TEXTURE FROM QUILLMERE FAILED!!!!!!!!!!!!!!!"
            "!!!\n\tTexture %d, layer '%s', Size %d x %d\n",
            int(fWish.slot), fWish.key.name, size.wholeSize.width, size.wholeSize.height);
        return false;
    }
    if (takesParts && image->IsPart()) {
        QelUpdateTexture(fTexture, *image, levels);
    } else {
        QEL_ASSERT(!image->IsPart(),
                   "The host delivered a part of a texture that was never loaded");
        if (image->IsPart()) return false;
        Replace(*image, levels);
    }
    if (KindOf(fWish.slot) == Kind::kNumbers) {
        fMean = QelMeasureMean(fTexture);
        fHalfRange = std::max(fMean, 1 - fMean);
    }
    if (HasPyramid(fWish)) {
        QelDeleteTexture(&fPyramid);
        fPyramid = QelMakeImagePyramid(request);
    }
    return true;
}

void QelGLCachedTexture::FindPart(const QelImageSize& whole) {
    fLoaded = {};
    if (!fWish.chunk) {
        const auto edge = [&](int strip) {
            return std::round(float(whole.width) * float(strip) / float(fWish.stripCount)) /
                   float(std::max(whole.width, 1));
        };
        fLoaded.uMin = edge(fWish.strip);
        fLoaded.uMax = edge(fWish.strip + 1);
        return;
    }
    const QelTextureChunk& chunk = *fWish.chunk;
    if (!QEL_ASSERT(HasExtent(chunk), "The chunk of the image is empty")) return;

    // Smoothing reads beside the chunk.
    constexpr float kRoom = 0.01f, kMostPixels = 40;
    const float room = std::min({kRoom, kMostPixels / float(std::max(whole.width, 1)),
                                 kMostPixels / float(std::max(whole.height, 1))});
    TakePart(chunk.uMin, chunk.uMax, room, whole.width, &fLoaded.uMin, &fLoaded.uMax);
    TakePart(chunk.vMin, chunk.vMax, room, whole.height, &fLoaded.vMin, &fLoaded.vMax);
}

void QelGLCachedTexture::AskForPart(QelTextureRequest* request, const QelImageSize& whole,
                                    const QelGLSupports& supports) {
    FindPart(whole);
    // It comes in the host's own pixels, halved until they fit.
    const auto fits = [&](float from, float to, int32_t pixels, int32_t most) {
        return int32_t(std::ceil((to - from) * float(pixels >> request->mipLevel))) <= most;
    };
    while (request->mipLevel < 16 &&
           !(fits(fLoaded.uMin, fLoaded.uMax, whole.width, supports.fMaxTextureWidth) &&
             fits(fLoaded.vMin, fLoaded.vMax, whole.height, supports.fMaxTextureHeight)))
        ++request->mipLevel;
    request->horizontalSubRects = 0;
    request->isSubRect = 1;
    request->uRange[0] = fLoaded.uMin;
    request->uRange[1] = fLoaded.uMax;
    request->vRange[0] = 1 - fLoaded.vMax; // rows count from the top
    request->vRange[1] = 1 - fLoaded.vMin;
}

void QelGLCachedTexture::Replace(const QelHostImage& image, QelTextureLevels* levels) {
    const bool repeats = KindOf(fWish.slot) != Kind::kSurroundings;
    const QelTextureFinish finish = {
        .levels = levels,
        .repeatsAcross = repeats && fLoaded.uMin <= 0 && fLoaded.uMax >= 1,
        .repeatsUpwards = repeats && fLoaded.vMin <= 0 && fLoaded.vMax >= 1};
    uint32_t texture = QelUploadTexture(image, finish);
    std::swap(fTexture, texture);
    QelDeleteTexture(&texture);
    fWidth = image.width;
    fHeight = image.height;
}

QelSSEMatrix QelGLCachedTexture::Placement(const QelTextureMatProp& map) const {
    const QelSSEMatrix placement = QelComputeTextureMatrix(&map);
    if (!fWish.chunk) return placement;
    return Scaling({1 / (fLoaded.uMax - fLoaded.uMin), 1 / (fLoaded.vMax - fLoaded.vMin), 1}) *
           Translation({-fLoaded.uMin, -fLoaded.vMin, 0}) * placement;
}
