#pragma once

#include "zyn/film/FilmOf.h"
#include "zyn/film/filters/BoxFilter2x2.h"

namespace ZYN {

// Four samples for each pixel.
class FilmBoxFilter2x2 final : public FilmOf<BoxFilter2x2> {
    ZYN_ASSET_TYPE(FilmBoxFilter2x2, Film)
};

} // namespace ZYN
