#pragma once

#include "zyn/film/FilmOf.h"
#include "zyn/film/filters/MitchellFilter8x.h"

namespace ZYN {

// Eight samples per pixel, shared with its neighbours.
class FilmMitchellFilter8x final : public FilmOf<MitchellFilter8x> {
    ZYN_ASSET_TYPE(FilmMitchellFilter8x, Film)

public:
    FilmMitchellFilter8x() { addFloatParameter("Sharpness", &mfSharpness); }

private:
    void applySettings(MitchellFilter8x* filter) const override {
        filter->setSharpness(mfSharpness);
    }

    float mfSharpness = 0.333333f;
};

} // namespace ZYN
