#pragma once

#include "zyn/transformers/ConstTransformer.h"

namespace ZYN {

// Moves an object along a line: by its velocity, in the object's own frame, in each unit of time.
class ConstVelocityTransformer final : public ConstTransformer {
    ZYN_ASSET_TYPE(ConstVelocityTransformer, Transformer)

public:
    // getMatrix stays where the object rests, whatever the time.
    Matrix4 getInverse(float time) const override;
    BBox transformBBox(const BBox& box, float time) const override;
    bool isTimeDependent() const override { return true; }

    float4 getVelocity() const { return mVelocity; }
    void setVelocity(const float4& velocity) { mVelocity = velocity; }
    Matrix4 getMatrixAtTime(float time) const;

private:
    float4 mVelocity = float4(0.0f);
};

} // namespace ZYN
