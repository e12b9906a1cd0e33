#pragma once

#include <embree3/rtcore.h>

#include <algorithm>
#include <vector>

#include "tests/zyn/SceneParts.h"
#include "zyn/ray/RayPacket4.h"

// The yardstick: Embree's tree over one mesh, or over the geometry of a derived class. It answers
// the distance of the nearest hit, or -1.
class EmbreeScene {
public:
    explicit EmbreeScene(const OwnedMesh& mesh,
                         RTCBuildQuality quality = RTC_BUILD_QUALITY_MEDIUM) {
        rtcSetSceneBuildQuality(mScene, quality);
        RTCGeometry geometry = rtcNewGeometry(mDevice, RTC_GEOMETRY_TYPE_TRIANGLE);
        fill(geometry, RTC_BUFFER_TYPE_VERTEX, RTC_FORMAT_FLOAT3, mesh.mPositions, 3);
        fill(geometry, RTC_BUFFER_TYPE_INDEX, RTC_FORMAT_UINT3, mesh.mIndices, 3);
        build(geometry);
    }
    ~EmbreeScene() {
        rtcReleaseScene(mScene);
        rtcReleaseDevice(mDevice);
    }

    float closest(const ZYN::float4& origin, const ZYN::float4& direction) const {
        RTCIntersectContext context;
        rtcInitIntersectContext(&context);
        RTCRayHit hit;
        hit.ray = makeRay(origin, direction);
        hit.hit.geomID = RTC_INVALID_GEOMETRY_ID;
        rtcIntersect1(mScene, &context, &hit);
        return hit.hit.geomID == RTC_INVALID_GEOMETRY_ID ? -1 : hit.ray.tfar;
    }

    // Four rays at once, which run in about the same direction.
    ZYN::float4 closest4(const ZYN::RayPacket4& packet) const {
        alignas(16) static constexpr int kAll[4] = {-1, -1, -1, -1};
        RTCIntersectContext context;
        rtcInitIntersectContext(&context);
        context.flags = RTC_INTERSECT_CONTEXT_FLAG_COHERENT;
        RTCRayHit4 hit = {};
        _mm_store_ps(hit.ray.org_x, packet.mOrigin[0]);
        _mm_store_ps(hit.ray.org_y, packet.mOrigin[1]);
        _mm_store_ps(hit.ray.org_z, packet.mOrigin[2]);
        _mm_store_ps(hit.ray.dir_x, packet.mDirection[0]);
        _mm_store_ps(hit.ray.dir_y, packet.mDirection[1]);
        _mm_store_ps(hit.ray.dir_z, packet.mDirection[2]);
        ZYN::float4 answer;
        for (int i = 0; i < 4; ++i) {
            hit.ray.tfar[i] = ZYN::kBigValuef;
            hit.ray.mask[i] = ~0u;
            hit.hit.geomID[i] = RTC_INVALID_GEOMETRY_ID;
        }
        rtcIntersect4(kAll, mScene, &context, &hit);
        for (int i = 0; i < 4; ++i)
            answer[i] = hit.hit.geomID[i] == RTC_INVALID_GEOMETRY_ID ? -1 : hit.ray.tfar[i];
        return answer;
    }

    float any(const ZYN::float4& origin, const ZYN::float4& direction,
              float distance = ZYN::kBigValuef) const {
        RTCIntersectContext context;
        rtcInitIntersectContext(&context);
        RTCRay ray = makeRay(origin, direction);
        ray.tfar = distance;
        rtcOccluded1(mScene, &context, &ray);
        return ray.tfar < 0;
    }

protected:
    EmbreeScene() = default;

    // An item of the buffer consists of `components` elements.
    template <class T>
    static void fill(RTCGeometry geometry, RTCBufferType type, RTCFormat format,
                     const std::vector<T>& from, int components = 1) {
        void* buffer = rtcSetNewGeometryBuffer(geometry, type, 0, format, components * sizeof(T),
                                               from.size() / components);
        std::copy(from.begin(), from.end(), static_cast<T*>(buffer));
    }

    // Takes the geometry over.
    void build(RTCGeometry geometry) {
        rtcCommitGeometry(geometry);
        rtcAttachGeometry(mScene, geometry);
        rtcReleaseGeometry(geometry);
        rtcCommitScene(mScene);
    }

    const RTCDevice mDevice = rtcNewDevice(nullptr);

private:
    static RTCRay makeRay(const ZYN::float4& o, const ZYN::float4& d) {
        return {o.x, o.y, o.z, 0, d.x, d.y, d.z, 0, ZYN::kBigValuef, ~0u, 0, 0};
    }

    const RTCScene mScene = rtcNewScene(mDevice);
};
