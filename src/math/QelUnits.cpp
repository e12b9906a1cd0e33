#include "math/QelUnits.h"

#include <atomic>
#include <iterator>

#include "base/QelAssert.h"
#include "math/QelVectorDouble.h"

namespace {

constexpr double kSmallestDensity = 0.0001;

// Millimetres per unit. The entry for pixels is used if no density is known.
constexpr double kMillimetres[kQelUnitCount] = {1, 25.4, 10, 1, 0.352778, 4.23333, 1};

constexpr QelPrintUnitItem kPrintUnits[] = {
    {"$$$/QelPrintUnitItem/Inches=in", "$$$/TUnitsFixedPoint/Inches=Inches", kQelUnitInches},
    {"$$$/QelPrintUnitItem/CM=cm", "$$$/TUnitsFixedPoint/CM=Centimeters", kQelUnitCentimetres},
    {"$$$/QelPrintUnitItem/MM=mm", "$$$/TUnitsFixedPoint/MM=Millimeters", kQelUnitMillimetres},
    {"$$$/QelPrintUnitItem/px=px", "$$$/TUnitsFixedPoint/px=Pixels", kQelUnitPixels},
};
constexpr int kPrintUnitCount = std::size(kPrintUnits);

// The first pixel density that a conversion brought, in pixels per millimetre; 0 until then.
std::atomic<double> gFirstDensity = 0;

double PixelDensity(const double* given) {
    if (QEL_ASSERT(given, "Pixels can only be converted with a density")) {
        const bool isValid =
            QEL_ASSERT(*given >= kSmallestDensity, "The pixel density is too small", *given);
        return isValid ? *given : 1;
    }
    const double first = gFirstDensity;
    return first > 0 ? first : 1;
}

double MillimetresOf(int32_t unit, double pixelDensity) {
    if (!QEL_ASSERT(unit >= 0 && unit < kQelUnitCount, "Unknown length unit", unit)) return 1;
    return unit == kQelUnitPixels ? 1 / pixelDensity : kMillimetres[unit];
}

} // namespace

double QelUnitConversionFactor(int32_t target, int32_t source, const double* pixelsPerMillimetre) {
    if (pixelsPerMillimetre && *pixelsPerMillimetre >= kSmallestDensity) {
        double unset = 0;
        gFirstDensity.compare_exchange_strong(unset, *pixelsPerMillimetre);
    }
    const bool withPixels = target == kQelUnitPixels || source == kQelUnitPixels;
    const double density = withPixels ? PixelDensity(pixelsPerMillimetre) : 1;
    return MillimetresOf(source, density) / MillimetresOf(target, density);
}

float4 QelConvertUnits(int32_t target, const float4& values, int32_t source,
                       const double* pixelsPerMillimetre) {
    const double factor = QelUnitConversionFactor(target, source, pixelsPerMillimetre);
    return static_cast<float4>(factor * QelDouble4(values));
}

std::span<const QelPrintUnitItem> QelGetPrintUnitList() { return kPrintUnits; }

int QelPrintUnitIndexOfId(int32_t id) {
    for (int i = 0; i < kPrintUnitCount; ++i) {
        if (kPrintUnits[i].id == id) return i + 1;
    }
    return -1;
}

QelPrintUnit QelPrintUnitIdAt(int index) {
    return index >= 1 && index <= kPrintUnitCount ? kPrintUnits[index - 1].id : kQelUnitMillimetres;
}

const char* QelPrintUnitKeyAt(int index) {
    return index >= 1 && index <= kPrintUnitCount ? kPrintUnits[index - 1].shortKey
                                                  : "$$$/QelPrintUnitItem/CM=cm";
}
