/*
 * Publishes film settings as named parameters backed by members.
 */
#include "zyn/film/Film.h"

namespace ZYN {

Film::Film() {
    addIntParameter("Zoom Factor", &mnZoomFactor);
    addBoolParameter("Blending", &mbBlending);
    addIntParameter("Blend Iteration", &mnBlendIteration);
}

// A factor out of range leaves the old one. No parameter stamp is drawn.
void Film::setZoomFactor(int32_t factor) {
    if (factor >= 1 && factor <= getMaxZoomFactor()) mnZoomFactor = factor;
}

} // namespace ZYN
