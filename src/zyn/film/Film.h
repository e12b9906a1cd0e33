#pragma once

#include "zyn/core/objects/Asset.h"
#include "zyn/core/parameters/ParameterCollection.h"
#include "zyn/film/IFilm.h"
#include "zyn/film/filters/FilmFilter.h"

namespace ZYN {

// Base of the films: the settings, and one filter for each render thread.
class Film : public Asset, public virtual IFilm, public ParameterCollection {
    ZYN_ASSET_TYPE(Film, Asset)

public:
    Film(); // registers "Zoom Factor", "Blending" and "Blend Iteration"

    void setBlending(bool blending) override { mbBlending = blending; }
    void setBlendIteration(int32_t pass) override { mnBlendIteration = pass; }
    int32_t getMaxZoomFactor() const override { return 6; }
    void setZoomFactor(int32_t factor) override;
    int32_t getZoomFactor() const override { return mnZoomFactor; }
    void setRegion(int32_t left, int32_t top, int32_t right, int32_t bottom) override {
        mRegion = IRect2D::fromEdges(left, top, right, bottom);
    }
    void setRegion2(int32_t left, int32_t top, int32_t right, int32_t bottom) override {
        mRegion2 = IRect2D::fromEdges(left, top, right, bottom);
    }

    // Called once before the threads start. Sets both regions to the whole frame. Throws
    // std::bad_alloc without memory.
    virtual void prepare(int32_t threads, int32_t width, int32_t height, int32_t views,
                         bool sideBySide) = 0;

    // The filter of one thread, updated to the film's settings and regions. Each thread gets its
    // own.
    virtual FilmFilter* filterForThread(int32_t thread) = 0;

protected:
    int32_t mnBlendIteration = 0;
    int32_t mnZoomFactor = 1;
    bool mbBlending = false;
    IRect2D mRegion;
    IRect2D mRegion2;
};

} // namespace ZYN
