/*
 * Supplies the fixed name of the asset type for media.
 */
#include "zyn/geometry/Volume.h"

namespace ZYN {

const char* Volume::type_t::getName() const { return "Volume"; }

} // namespace ZYN
