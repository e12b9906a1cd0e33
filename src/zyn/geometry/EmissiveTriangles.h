#pragma once

#include <cstdint>

#include "zyn/math/BBox.h"

namespace ZYN {

class PreShader;
class RayQueryTree;

// Collects the glowing triangles of a scene while it is prepared, for the mesh light. The scene
// calls clear, has the meshes add their triangles, and then calls setSceneBounds and
// rebuildIfDirty.
class EmissiveTriangles {
public:
    // Returns the triangle's id, counting from 0. The positions and the pre-shader belong to the
    // mesh and must exist until the next clear.
    virtual int32_t addTriangle(uint32_t face, const float4* p0, const float4* p1, const float4* p2,
                                const PreShader* preShader) = 0;

    virtual void clear() = 0;

    // False if there isn't enough memory for all triangles; then none gives light.
    virtual bool rebuildIfDirty() = 0;

    // Called before each render that finds the triangles unchanged: their shaders may emit another
    // light now. False without memory, as above.
    virtual bool followEmission() { return true; }
    virtual void setSceneBounds(const BBox& bounds) = 0;

    // Of the scene that filled it last. A mesh light may be in reach of other scenes, but neither
    // lights them nor keeps its triangles while they change.
    const RayQueryTree* mpSceneTree = nullptr;

protected:
    ~EmissiveTriangles() = default;
};

} // namespace ZYN
