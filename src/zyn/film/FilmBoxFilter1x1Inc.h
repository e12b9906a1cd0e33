#pragma once

#include "zyn/film/FilmOf.h"
#include "zyn/film/filters/BoxFilter1x1Inc.h"

namespace ZYN {

// The film of progressive renders: each pass adds one sample per pixel. Without blending, every
// pass starts over.
class FilmBoxFilter1x1Inc final : public FilmOf<BoxFilter1x1Inc> {
    ZYN_ASSET_TYPE(FilmBoxFilter1x1Inc, Film)

public:
    FilmFilter* filterForThread(int32_t thread) override {
        FilmFilter* const filter = FilmOf::filterForThread(thread);
        filter->mbBlending = mbBlending;
        filter->mnBlendIteration = mbBlending ? mnBlendIteration : 0;
        filter->mfBlendWeight = 1 / (static_cast<float>(filter->mnBlendIteration) + 1);
        return filter;
    }

private:
    void applySettings(BoxFilter1x1Inc* filter) const override {
        filter->mnZoomFactor = mnZoomFactor;
    }
};

} // namespace ZYN
