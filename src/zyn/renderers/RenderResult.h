#pragma once

namespace ZYN {

enum class RenderResult {
    Done,
    Cancelled, // the progress callback stopped it: tiles that were not finished are as before
    NoMemory,
    Refused, // nothing to render or to render into, or another render is running
    Failed,  // a shader or one of the client's callbacks threw an exception
};

} // namespace ZYN
