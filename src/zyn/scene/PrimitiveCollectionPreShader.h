#pragma once

#include "zyn/ray/PreShader.h"

namespace ZYN {

class PrimitiveCollection;

// Gets the surface from the primitive that was hit, and adds the collection's data.
class PrimitiveCollectionPreShader final : public PreShader {
public:
    PrimitiveCollectionPreShader(const Shader* shader, const PrimitiveCollection& collection)
        : PreShader(shader, nullptr), mCollection(collection) {}

    void preShade(uint32_t index, const float4& weights, const float4& hitPoint,
                  HitAttributes* out) const override;

private:
    const PrimitiveCollection& mCollection;
};

} // namespace ZYN
