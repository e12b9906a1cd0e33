// Counts what goes to the driver: pixels, geometry and programs.
#pragma once

struct GLCalls {
    int texImage2D = 0; // and 3D
    int texSubImage2D = 0;
    int bufferData = 0; // and parts of buffers
    int compileShader = 0;

    int All() const { return texImage2D + texSubImage2D + bufferData + compileShader; }
};

// Since the last call.
GLCalls TakeGLCalls();
