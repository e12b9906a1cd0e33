#pragma once

#include "zyn/core/parameters/IParameterCollection.h"

namespace ZYN {

// The client's view of a film, which turns samples into pixels.
class IFilm : public virtual IParameterCollection {
public:
    // A progressive render blends each pass with the framebuffer's contents; passes count from 0.
    virtual void setBlending(bool blending) = 0;
    virtual void setBlendIteration(int32_t pass) = 0;

    // Kept for the client; the picture is the same with every factor. Those outside 1 to the
    // maximum are ignored.
    virtual int32_t getMaxZoomFactor() const = 0;
    virtual void setZoomFactor(int32_t factor) = 0;
    virtual int32_t getZoomFactor() const = 0;

    // The parts of the frame that the image window covers and that are rendered. Right and bottom
    // are exclusive.
    virtual void setRegion(int32_t left, int32_t top, int32_t right, int32_t bottom) = 0;
    virtual void setRegion2(int32_t left, int32_t top, int32_t right, int32_t bottom) = 0;
};

} // namespace ZYN
