#pragma once

#include "zyn/transformers/Transformer.h"

namespace ZYN {

// A placeholder for objects that are spread over several places: it leaves them where they are.
class QuantumTransformer final : public Transformer {
    ZYN_ASSET_TYPE(QuantumTransformer, Transformer)

public:
    Matrix4 getMatrix(float) const override { return Matrix4::identity(); }
    Matrix4 getInverse(float) const override { return Matrix4::identity(); }
    BBox transformBBox(const BBox& box, float) const override { return box; }
    bool isTimeDependent() const override { return true; }

    void setSpread(float spread) { mfSpread = spread; }

private:
    float mfSpread = 0.05f;
};

} // namespace ZYN
