#pragma once

#include "zyn/core/IParameterCollection.h"

namespace ZYN {

// Turns samples into pixels, as the client holds it.
class IFilm : public virtual IParameterCollection {
public:
    // A progressive render blends each pass into what the framebuffer holds; passes count from 0.
    virtual void setBlending(bool blending) = 0;
    virtual void setBlendIteration(int32_t pass) = 0;

    // A coarse preview. Factors outside 1 to the largest are ignored.
    virtual int32_t getMaxZoomFactor() const = 0;
    virtual void setZoomFactor(int32_t factor) = 0;
    virtual int32_t getZoomFactor() const = 0;

    // The part of the frame that the image window covers, and the part that is rendered. Right and
    // bottom are exclusive.
    virtual void setRegion(int32_t left, int32_t top, int32_t right, int32_t bottom) = 0;
    virtual void setRegion2(int32_t left, int32_t top, int32_t right, int32_t bottom) = 0;
};

} // namespace ZYN
