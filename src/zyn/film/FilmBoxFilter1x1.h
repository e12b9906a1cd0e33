#pragma once

#include "zyn/film/FilmOf.h"
#include "zyn/film/filters/BoxFilter1x1.h"

namespace ZYN {

// The default film: one sample per pixel.
class FilmBoxFilter1x1 final : public FilmOf<BoxFilter1x1> {
    ZYN_ASSET_TYPE(FilmBoxFilter1x1, Film)
};

} // namespace ZYN
