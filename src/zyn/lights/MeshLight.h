#pragma once

#include "zyn/lights/IMeshLight.h"
#include "zyn/lights/Light.h"
#include "zyn/math/BBox.h"

namespace ZYN {

class PreShader;

// A light made of a scene's emissive triangles. While the scene prepares its ray-query tree it
// calls clear, has the meshes register their triangles, and then calls rebuildIfDirty and
// setSceneBounds.
class MeshLight : public virtual IMeshLight, public Light {
    ZYN_ASSET_TYPE(MeshLight, Light)

public:
    MeshLight();
    ~MeshLight() override;

    int32_t getLightKind() const override { return LIGHT_MESH; }
    void setColor(float r, float g, float b) override;

    // Returns the triangle's id, counting from 0. The positions and the pre-shader stay the mesh's
    // and must live until the next clear.
    int32_t addTriangle(uint32_t face, const float4* p0, const float4* p1, const float4* p2,
                        const PreShader* preShader);

    virtual void clear();
    void rebuildIfDirty();
    void setSceneBounds(const BBox& bounds) { mSceneBounds = bounds; }

private:
    BBox mSceneBounds;
};

} // namespace ZYN
