#include "zyn/ray/Shader.h"

#include <utility>

namespace ZYN {

Shader::Shader() { addCharParameter("Name", mName, sizeof mName, HINT_STRING); }

bool Shader::checkAndClearChanged() { return std::exchange(mbChanged, false); }

} // namespace ZYN
