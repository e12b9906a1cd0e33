#pragma once

namespace ZYN {

// Starts the threads that prepare scenes. Their library ends the process when it needs one later
// and can't have it; here that is told: throws std::bad_alloc or std::system_error.
void StartBuildThreads();

} // namespace ZYN
