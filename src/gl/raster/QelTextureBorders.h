// Bleeds what is drawn into a texture over the borders of its faces, so that the model shows no
// gaps when the texture is filtered.
#pragma once

#include <cstdint>
#include <vector>

#include "records/QelDrawBuffer.h"

// How far, in pixels.
constexpr int kQelBorderWidth = 2;

// `covered` tells by pixel whether it belongs to a face; those beside a face take its colour. The
// rows are dense and from the top down. Only those from `firstRow` to `lastRow`, and what borders
// on them, are looked at. A whole texture repeats beyond its edges.
// Returns what is covered now.
std::vector<uint8_t> QelRunOverBorders(const QelDrawBuffer& texture, std::vector<uint8_t> covered,
                                       int firstRow, int lastRow);
