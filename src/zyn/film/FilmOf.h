#pragma once

#include <memory>
#include <new>
#include <span>

#include "zyn/film/Film.h"

namespace ZYN {

// A film whose threads get filters of one class.
template <class Filter>
class FilmOf : public Film {
public:
    // Keeps the filters if the number of threads doesn't change.
    void prepare(int32_t threads, int32_t width, int32_t height, int32_t views,
                 bool sideBySide) final {
        if (threads != mnThreads) {
            std::unique_ptr<Filter[]> filters(new Filter[threads]);
            if (!filters) throw std::bad_alloc();
            mpFilters = std::move(filters);
            mnThreads = threads;
        }
        setRegion(0, 0, width, height);
        setRegion2(0, 0, width, height);
        for (Filter& filter : filters()) {
            filter.setSize(width, height, views, sideBySide);
            applySettings(&filter);
        }
    }

    FilmFilter* filterForThread(int32_t thread) override {
        FilmFilter* const filter = &mpFilters[thread];
        filter->setRegionA(mRegion2);
        filter->setRegionB(mRegion);
        return filter;
    }

    void parameterChanged(int) override {
        for (Filter& filter : filters())
            applySettings(&filter);
    }

protected:
    // Passes the film's own parameters to a filter.
    virtual void applySettings(Filter* /*filter*/) const {}

private:
    std::span<Filter> filters() { return {mpFilters.get(), static_cast<size_t>(mnThreads)}; }

    std::unique_ptr<Filter[]> mpFilters;
    int32_t mnThreads = 0;
};

} // namespace ZYN
