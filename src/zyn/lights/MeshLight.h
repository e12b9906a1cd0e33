#pragma once

#include "zyn/lights/EmissiveTriangles.h"
#include "zyn/lights/IMeshLight.h"
#include "zyn/lights/Light.h"

namespace ZYN {

// A light made of a scene's emissive triangles.
class MeshLight : public virtual IMeshLight, public Light, public EmissiveTriangles {
    ZYN_ASSET_TYPE(MeshLight, Light)

public:
    MeshLight();
    ~MeshLight() override;

    int32_t getLightKind() const override { return LIGHT_MESH; }
    void setColor(float r, float g, float b) override;

    int32_t addTriangle(uint32_t face, const float4* p0, const float4* p1, const float4* p2,
                        const PreShader* preShader) override;
    void clear() override;
    void rebuildIfDirty() override;
    void setSceneBounds(const BBox& bounds) override { mSceneBounds = bounds; }

private:
    BBox mSceneBounds;
};

} // namespace ZYN
