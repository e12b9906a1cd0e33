#pragma once

#include <algorithm>

#include "zyn/film/FilmOf.h"
#include "zyn/film/filters/MitchellFilterNxM.h"

namespace ZYN {

// Any number of samples per pixel, shared with its neighbours.
class FilmMitchellFilterNxM final : public FilmOf<MitchellFilterNxM> {
    ZYN_ASSET_TYPE(FilmMitchellFilterNxM, Film)

public:
    FilmMitchellFilterNxM() {
        addFloatParameter("Sharpness", &mfSharpness);
        addFloatParameter("packetsX", &mfPacketsX);
        addFloatParameter("packetsY", &mfPacketsY);
    }

private:
    void applySettings(MitchellFilterNxM* filter) const override {
        filter->setSharpness(mfSharpness);
        filter->setPackets(toCount(mfPacketsX), toCount(mfPacketsY));
    }

    // The nearest whole number, at least 1.
    static int32_t toCount(float packets) {
        constexpr float kMost = 1000; // no render with more would end
        return packets >= 1 ? static_cast<int32_t>(std::min(packets, kMost) + 0.5f) : 1;
    }

    float mfSharpness = 0.333333f;
    float mfPacketsX = 8;
    float mfPacketsY = 4;
};

} // namespace ZYN
