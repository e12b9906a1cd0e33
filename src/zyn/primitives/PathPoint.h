#pragma once

namespace ZYN {

// A point for the tubes, cones and spheres of a primitive collection. Unused fields are 0.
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
