#include "zyn/ray/HitAttributes.h"

#include "zyn/core/parameters/StreamDesc.h"
#include "zyn/core/parameters/VertexAttribute.h"
#include "zyn/ray/TransformedGeometry.h"

namespace ZYN {

const void* HitAttributes::getFaceAttribute(uint32_t faceAttribute) const {
    if (!mpGeometry) return nullptr;
    const StreamDesc* stream = mpGeometry->getFaceStream(faceAttribute);
    return stream && stream->isValid() ? stream->at(mnFace) : nullptr;
}

float HitAttributes::getSmoothSurfaceOffset(bool backfacing) const {
    if (mbFlat || !mpGeometry) return 0;
    return mpGeometry->getSmoothSurfaceOffset(mnFace, mBarycentric, mGeometricNormal, backfacing);
}

} // namespace ZYN
