// What a frame's plan has to know of OpenGL.
#pragma once

struct QelGLReadiness {
    bool usable = false;
    bool minimal = false;            // fixed functions only
    bool shaders = false;            // materials can have programs
    bool shadersCompiled = false;    // and they have
    bool sceneIsTransparent = false; // some material lets light through, or there is a ground
};
