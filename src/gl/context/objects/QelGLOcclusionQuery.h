// Tells how much of something can be seen. For clients; nothing in the library calls it.
#pragma once

#include <functional>
#include <optional>

// The samples of what `draw` draws that pass the depth test. None when the card can't count them.
std::optional<int> QelCountVisibleSamples(const std::function<void()>& draw);
