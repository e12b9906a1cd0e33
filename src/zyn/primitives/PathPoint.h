#pragma once

namespace ZYN {

// A point from which a primitive collection builds tubes, cones and spheres. What a client leaves
// alone is 0.
struct PathPoint {
    float mPosition[3] = {};
    float mDirection[3] = {}; // replaces the surface's normal when the next field is set
    bool mbHasDirection = false;
    float mTexCoord[2] = {};
    float mfRadius = 0;
    float mColor[4] = {}; // of spheres
    bool mbCap = false;
};

} // namespace ZYN
