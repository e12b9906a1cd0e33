// The length units of documents and 3D prints.
#pragma once

#include <cstdint>
#include <span>

enum QelPrintUnit : int32_t {
    kQelUnitPixels,
    kQelUnitInches,
    kQelUnitCentimetres,
    kQelUnitMillimetres,
    kQelUnitPoints,
    kQelUnitPicas,
    kQelUnitOne, // a unit of size 1, for values that carry none
    kQelUnitCount
};

// A unit that a user can pick for 3D printing. The keys name its texts in the host's translations.
struct QelPrintUnitItem {
    const char* shortKey;
    const char* longKey;
    QelPrintUnit id;
};

// The number by which a length in `source` units is multiplied to get it in `target` units. Pixels
// need the density, in pixels per millimetre; without one the first density that this process
// used counts. Units come from host records, so they are checked: an unknown one has size 1.
double QelUnitConversionFactor(int32_t target, int32_t source,
                               const double* pixelsPerMillimetre = nullptr);

inline double QelConvertUnits(int32_t target, double value, int32_t source,
                              const double* pixelsPerMillimetre = nullptr) {
    return value * QelUnitConversionFactor(target, source, pixelsPerMillimetre);
}

std::span<const QelPrintUnitItem> QelGetPrintUnitList();

// Indices into the list of print units start at 1, as menus count.
int QelPrintUnitIndexOfId(int32_t id);    // -1 when the user can't pick the unit
QelPrintUnit QelPrintUnitIdAt(int index); // millimetres for an unknown index
const char* QelPrintUnitKeyAt(int index); // the short key; centimetres for an unknown index
