// How much geometry a frame draws. The engine clears it before each frame and logs it afterwards.
#pragma once

#include <cstdint>

struct QelGLDrawTotals {
    uint64_t geometryBytes = 0;   // sent to the graphics card
    uint64_t gpuTriangles = 0;    // whose indices lie there, too
    uint64_t memoryTriangles = 0; // whose indices are read from memory
};

inline QelGLDrawTotals gQelGLDrawTotals;
