/*
 * Completes the attributes of a hit for shading. The lights are read anew at each hit, so changing
 * them needs no new build.
 */
#include "zyn/scene/PrimitiveCollectionPreShader.h"

#include "zyn/ray/HitAttributes.h"
#include "zyn/scene/PrimitiveCollection.h"

namespace ZYN {

void PrimitiveCollectionPreShader::preShade(uint32_t index, const float4&, const float4& hitPoint,
                                            HitAttributes* out) const {
    // Comes first, so that the values set below stand.
    mCollection.getPrimitive(index)->fillHitRecord(hitPoint, out);
    out->mnFace = index;
    out->mpGeometry = &mCollection;
    out->mpLightCollection = mCollection.getLightCollection();
    out->mpSecondLightCollection = mCollection.getSecondLightCollection();
}

} // namespace ZYN
