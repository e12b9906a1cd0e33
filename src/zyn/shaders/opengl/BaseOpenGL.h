#pragma once

#include "zyn/core/objects/Ref.h"
#include "zyn/core/parameters/Texture.h"
#include "zyn/core/parameters/VertexAttribute.h"
#include "zyn/lighting/PhongBRDF.h"
#include "zyn/ray/Shader.h"
#include "zyn/shaders/opengl/FixedFunctionShading.h"

namespace ZYN {

// A Phong material in plain colours.
class BaseOpenGL : public Shader {
    ZYN_ASSET_TYPE(BaseOpenGL, Shader)

public:
    BaseOpenGL();

    ShadedColor shade(const Ray& ray, const HitAttributes& hit,
                      RenderContext& context) const override;
    uint32_t getRequiredAttributes() const override { return VERTEX_NORMAL; }

private:
    PhongBRDF mBRDF; // four parameters are its fields
    SurroundingLight mSurrounding;

    // Clients may set these, but the material is opaque and reflects the scene's background.
    float mfTransparency = 0;
    Ref<Texture> mpEnvironmentTexture;
};

} // namespace ZYN
