#include "zyn/ray/Shader.h"

namespace ZYN {

Shader::Shader() { addCharParameter("Name", mName, sizeof mName, HINT_STRING); }

} // namespace ZYN
