#pragma once

namespace ZYN {

// Seconds since 1 January 1970, unaffected by changes of the system's clock.
double GetTime();

} // namespace ZYN
