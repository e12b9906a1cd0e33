// Carries a stroke that was painted over the view back into a texture: the painted image, and which
// of its pixels show the face that is being drawn.
#pragma once

#include <cstdint>
#include <functional>
#include <utility>

#include "math/float4.h"
#include "records/QelDrawBuffer.h"

class QelPaintSource {
public:
    // The face ids may have more or fewer pixels than the image: `faceIDScale` for each of its own.
    // Null face ids: every pixel counts as somebody else's. Row bytes of both follow from their
    // widths.
    QelPaintSource(const QelDrawBuffer& image, const void* faceIDs, float faceIDScale);

    // Tells by its face id, 0xFF000000 and the number of the face, whether a pixel may be taken
    // from now on. Without one, all may.
    using FaceTest = std::function<bool(uint32_t word)>;
    void SetFaces(FaceTest test) { fTakesFace = std::move(test); }

    // Where the pixel of a texture lies in the image: s, t and q from its top left corner, divided
    // by q, each 0 to 1; w is the share of the paint that sticks. Returns false, and leaves the
    // pixel alone, where there is no paint, or where the pixel has stronger paint already: halves
    // of a model may share it. Image and texture have the same bits for each channel.
    bool Write(const float4& place, uint8_t* pixel) const;

private:
    bool Shows(float x, float y) const;
    bool IsFace(int64_t x, int64_t y) const;
    template <typename Channel>
    bool WriteChannels(float x, float y, float share, uint8_t* pixel) const;

    const uint8_t* fPixels;
    int fBytesPerPixel;
    int fWidth, fHeight;
    const uint32_t* fFaceIDs;
    float fScale;
    int64_t fFaceIDWidth, fFaceIDHeight;
    FaceTest fTakesFace;
};
