#pragma once

#include <cstdint>

#include "zyn/math/BBox.h"

namespace ZYN {

class PreShader;

// Takes the glowing triangles of a scene while the scene is prepared: the mesh light. The scene
// calls clear, has the meshes add their triangles, and then calls rebuildIfDirty and
// setSceneBounds.
class EmissiveTriangles {
public:
    // Returns the triangle's id, counting from 0. The positions and the pre-shader stay the mesh's
    // and live until the next clear.
    virtual int32_t addTriangle(uint32_t face, const float4* p0, const float4* p1, const float4* p2,
                                const PreShader* preShader) = 0;

    virtual void clear() = 0;

    // False when there is no memory for all triangles: then none gives light.
    virtual bool rebuildIfDirty() = 0;
    virtual void setSceneBounds(const BBox& bounds) = 0;

protected:
    ~EmissiveTriangles() = default;
};

} // namespace ZYN
