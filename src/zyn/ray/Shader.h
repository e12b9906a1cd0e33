#pragma once

#include "zyn/core/objects/Asset.h"
#include "zyn/core/objects/ChangeStamp.h"
#include "zyn/core/parameters/ParameterCollection.h"
#include "zyn/ray/IShader.h"
#include "zyn/ray/ShadedColor.h"

namespace ZYN {

struct HitAttributes;
struct Ray;
class RenderContext;

// Base of the surface shaders. All render threads use a shader concurrently, so everything they
// call is const; parameters change between renders.
class Shader : public Asset, public virtual IShader, public ParameterCollection {
    ZYN_ASSET_TYPE(Shader, Asset)

public:
    Shader(); // registers "Name"

    // The surface's colour for the ray. `hit` is complete by then.
    virtual ShadedColor shade(const Ray& ray, const HitAttributes& hit,
                              RenderContext& context) const = 0;

    // The light emitted at a point of the surface.
    virtual float4 getEmission(float2 /*texCoord*/, float /*footprint*/,
                               const HitAttributes& /*hit*/, RenderContext& /*context*/) const {
        return float4(0.0f);
    }

    // The VERTEX_ATTRIBUTE bits that shade reads besides the position.
    virtual uint32_t getRequiredAttributes() const = 0;

    // Of all attributes, those that matter with the present parameters. Each hit is spared the
    // rest.
    uint32_t getUsedAttributes() const { return mnUsedAttributes; }

    virtual bool isTransparent() const { return false; }
    virtual bool isEmissive() const { return false; }

    // Whether it marks other surfaces, which take no light from it.
    virtual bool isMark() const { return false; }

    // Whether rays pass through its faces from behind, unless they come from inside a body. Set it
    // before the scene is rendered.
    virtual bool isOneSided() const { return false; }
    virtual float4 getEmissiveColor() const { return {1, 0, 0, 1}; }

    // When the answers of getEmission last changed.
    virtual uint32_t getEmissionStamp() const { return 0; }

    // Whether isEmissive answers otherwise than at the time of the stamp.
    bool hasSwitchedSince(uint32_t stamp) const { return IsLaterStamp(mnSwitchStamp, stamp); }

protected:
    bool mbWasEmissive = false;                 // isEmissive's last answer
    uint32_t mnSwitchStamp = NextChangeStamp(); // when that answer changed
    uint32_t mnUsedAttributes = ~0u;

private:
    char mName[35] = "Default";
};

} // namespace ZYN
