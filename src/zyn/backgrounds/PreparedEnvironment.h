#pragma once

#include <cstdint>
#include <optional>

#include "zyn/core/objects/Ref.h"
#include "zyn/samplers/environment/SphericalHarmonics9.h"
#include "zyn/samplers/environment/TiledEnvTexture2DSampler.h"

namespace ZYN {

class Texture;

// Data that is computed from an environment image before a render. Since that takes time and
// memory, and every material has a background, all backgrounds with the same image share it.
class PreparedEnvironment : public RefCountedObject, public LibraryAllocated {
public:
    // Null if the image has no texels. Throws std::bad_alloc without memory, and whatever the
    // texture's client throws.
    static Ref<PreparedEnvironment> get(const Ref<Texture>& map);

    ~PreparedEnvironment() override;

    const TiledEnvTexture2DSampler& getSampler() const { return mSampler; }

    // The image's light on diffuse surfaces, divided by pi. Computed on first use, so call it
    // between renders only.
    const SphericalHarmonics9& getLight();

private:
    explicit PreparedEnvironment(const Ref<Texture>& map);

    static PreparedEnvironment* find(const Texture& map);
    SphericalHarmonics9 projectLight() const;

    const Ref<Texture> mpMap;
    const uint32_t mnMapStamp; // of the texels that this is made from
    TiledEnvTexture2DSampler mSampler;
    std::optional<SphericalHarmonics9> mLight;
    PreparedEnvironment* mpNext = nullptr; // in the list of all
};

} // namespace ZYN
