#include "zyn/core/Time.h"

#include <chrono>

namespace ZYN {

template <class Clock>
static double SecondsOf() {
    return std::chrono::duration<double>(Clock::now().time_since_epoch()).count();
}

double GetTime() {
    static const double offset =
        SecondsOf<std::chrono::system_clock>() - SecondsOf<std::chrono::steady_clock>();
    return SecondsOf<std::chrono::steady_clock>() + offset;
}

} // namespace ZYN
