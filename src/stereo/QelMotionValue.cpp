/*
 * Gives the value of a setting at a time. It is looked up among keyframes, or worked out from two
 * end values by the overload of Between() for its type. The share of the way between the ends
 * isn't limited to 0 to 1, so values run on outside the two times.
 */
#include "stereo/QelMotionValue.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/QelAssert.h"

namespace {

// From 2 to 6, a share of 1.5 gives 8.
double Between(double first, double second, double share) {
    return share * (second - first) + first;
}

bool Between(bool first, bool second, double share) { return share == 0 ? first : second; }

int Between(int first, int second, double share) {
    using Limits = std::numeric_limits<int>;
    const double value = Between(double(first), double(second), std::trunc(share));
    return int(std::clamp<double>(value, Limits::min(), Limits::max()));
}

template <size_t kCount>
std::array<float, kCount> Between(std::array<float, kCount> first,
                                  const std::array<float, kCount>& second, double share) {
    for (size_t i = 0; i < kCount; ++i)
        first[i] += (second[i] - first[i]) * float(share);
    return first;
}

} // namespace

template <typename Type>
Type QelMotionValue::At(double time) const {
    if constexpr (std::is_same_v<Type, double>)
        if (const auto* keyframes = std::get_if<std::map<double, double>>(&fValue)) {
            // Times must match exactly; nothing is interpolated between keyframes.
            const auto at = keyframes->find(time);
            return at == keyframes->end() ? 0 : at->second;
        }
    const auto* ends = std::get_if<Ends<Type>>(&fValue);
    if (!QEL_ASSERT(ends, "The setting has another type")) return {};
    if (ends->first == ends->second) return ends->first;
    // Avoids a division by zero: equal times make a step, with the second value from that time on.
    if (fFrom == fTo) return time < fFrom ? ends->first : ends->second;
    return Between(ends->first, ends->second, (time - fFrom) / (fTo - fFrom));
}

// The header only declares At(), so each type needs its instantiation here, or other sources won't
// link.
template double QelMotionValue::At(double) const;
template int QelMotionValue::At(double) const;
template bool QelMotionValue::At(double) const;
template QelMotionColor QelMotionValue::At(double) const;
template QelMotionPoint QelMotionValue::At(double) const;
