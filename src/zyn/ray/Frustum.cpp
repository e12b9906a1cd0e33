#include "zyn/ray/Frustum.h"

#include "zyn/core/Trace.h"

namespace ZYN {

void Frustum::addPlane(const float4& point, const float4& normal) {
    if (mnPlanes >= kMaxPlanes) {
        ReportFailedAssertion(__FILE_NAME__, __LINE__, "[ mnPlanes<8 ]");
        return;
    }
    mPlanes[mnPlanes++] = {normal.x, normal.y, normal.z, -Dot4(normal, point)};
}

void Frustum::setRaySignMask(int32_t mask) {
    if (mask < 0 || mask > 7)
        ReportFailedAssertion(__FILE_NAME__, __LINE__, "[ nRaySignMask<8 && nRaySignMask>-1 ]");
    mnRaySignMask = mask;
}

int32_t Frustum::sharedSigns(const float4 directions[4]) {
    const int32_t signs = signsOf(directions[0]);
    for (int i = 1; i < 4; ++i)
        if (signsOf(directions[i]) != signs) return INCOHERENT;
    return signs;
}

void Frustum::build(const float4& apex, const float4 corners[4]) {
    mApex = apex;
    mnRaySignMask = sharedSigns(corners);
    mCentralDirection = normalize((corners[0] + corners[1] + corners[2] + corners[3]) * 0.25f);
    mnPlanes = 0;
    float4 sides[4];
    for (int i = 0; i < 4; ++i) {
        sides[i] = normalize(Cross(corners[i], corners[(i + 1) % 4]));
        addPlane(apex, sides[i]);
    }
    // Each corner plane touches the frustum along its edge, tilted midway between the sides that
    // meet there.
    for (int i = 0; i < 4; ++i) {
        const float4& edge = corners[(i + 1) % 4];
        addPlane(apex, Cross(edge, Cross(sides[i] + sides[(i + 1) % 4], edge)));
    }
}

} // namespace ZYN
