// The length units of documents and 3D prints. What the library doesn't call is for clients.
#pragma once

#include <cstdint>
#include <span>

#include "math/float4.h"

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

// A unit for 3D printing that the user can choose. The keys refer to the host's translations.
struct QelPrintUnitItem {
    const char* shortKey;
    const char* longKey;
    QelPrintUnit id;
};

// The factor that converts a length from `source` to `target` units. Pixels need the density in
// pixels per millimetre; the default is the first density that this process used. Unknown units
// from host records have size 1.
double QelUnitConversionFactor(int32_t target, int32_t source,
                               const double* pixelsPerMillimetre = nullptr);

inline double QelConvertUnits(int32_t target, double value, int32_t source,
                              const double* pixelsPerMillimetre = nullptr) {
    return value * QelUnitConversionFactor(target, source, pixelsPerMillimetre);
}

// Four lengths at once.
float4 QelConvertUnits(int32_t target, const float4& values, int32_t source,
                       const double* pixelsPerMillimetre = nullptr);

std::span<const QelPrintUnitItem> QelGetPrintUnitList();

// Indices into the list of print units start at 1, like menu entries.
int QelPrintUnitIndexOfId(int32_t id);    // -1 when the user can't pick the unit
QelPrintUnit QelPrintUnitIdAt(int index); // millimetres for an unknown index
const char* QelPrintUnitKeyAt(int index); // the short key; centimetres for an unknown index
