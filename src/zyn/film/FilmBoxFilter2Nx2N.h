#pragma once

#include "zyn/film/FilmOf.h"
#include "zyn/film/filters/BoxFilter2Nx2N.h"

namespace ZYN {

// 256 samples for each pixel.
class FilmBoxFilter2Nx2N final : public FilmOf<BoxFilter2Nx2N> {
    ZYN_ASSET_TYPE(FilmBoxFilter2Nx2N, Film)
};

} // namespace ZYN
