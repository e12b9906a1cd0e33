#pragma once

#include <vector>

#include "zyn/geometry/TriangleBlock.h"

namespace ZYN {

// The triangles with FACE_GROUND. Rays that see things look for them after all others: a model may
// bring a floor of its own, which lies in the same plane.
class GroundPlane {
public:
    void clear() { mBlocks.clear(); }
    void add(const Triangle* triangles, int32_t count);
    bool isEmpty() const { return mBlocks.empty(); }

    // Replaces the ray's hit, or its lack of one, by the ground if that is nearer. The ground
    // counts from the distance `start` on, whatever the ray's interval.
    void meet(Ray* ray, float start, bool cull) const;
    void meet(RayPacket4* packet, float start, bool cull) const;

private:
    std::vector<TriangleBlock> mBlocks;
};

} // namespace ZYN
