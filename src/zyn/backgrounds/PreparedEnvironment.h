#pragma once

#include <cstdint>
#include <optional>

#include "zyn/core/Ref.h"
#include "zyn/samplers/environment/SphericalHarmonics9.h"
#include "zyn/samplers/environment/TiledEnvTexture2DSampler.h"

namespace ZYN {

class Texture;

// What is worked out from an environment image before a render. That takes a while and some
// memory, so all backgrounds that show an image share it: every material has a background.
class PreparedEnvironment : public RefCountedObject, public LibraryAllocated {
public:
    // Null when the image has no texels. Throws -1 when there is no memory, and whatever the
    // texture's client throws.
    static Ref<PreparedEnvironment> get(const Ref<Texture>& map);

    ~PreparedEnvironment() override;

    const TiledEnvTexture2DSampler& getSampler() const { return mSampler; }

    // The light that the image sheds on diffuse surfaces, divided by pi. Between renders only: it
    // is worked out when somebody asks.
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
