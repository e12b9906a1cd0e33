#pragma once

namespace ZYN {

// The seconds since 1 January 1970. It runs evenly, even when somebody sets the system's clock.
double GetTime();

} // namespace ZYN
