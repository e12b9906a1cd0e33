// What a pass draws into.
#pragma once

#include <cstdint>

struct QelGLSupports;

struct QelGLTarget {
    int width = 0;
    int height = 0;
    const QelGLSupports* supports = nullptr; // the card's limits
    // The read-back will invert the alpha: blending then keeps how much of the background is left.
    bool keepsTransmittance = false;
    // Straight to the screen while the user moves things: quick, not sorted.
    bool interactive = false;
    // The picture will be blurred by its depth, which see-through faces have too.
    bool depthIsRead = false;
    // Above 1: of a scene with more faces only every n-th is drawn.
    uint32_t faceBudget = 0;

    // Turns blending on, so that colours mix and alpha serves the read-back. Colours may come
    // multiplied by their alpha.
    void ApplyBlending(bool areMultiplied = false) const;
};
