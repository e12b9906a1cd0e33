// What OpenGL can do for a frame, as far as the plan depends on it.
#pragma once

struct QelGLReadiness {
    bool usable = false;
    bool spared = false;          // it works, but the frame is drawn without it
    bool minimal = false;         // fixed functions only
    bool shaders = false;         // materials can have programs
    bool shadersCompiled = false; // and they have
    bool hasGlass = false;        // some material lets light through; known once they are loaded
};
