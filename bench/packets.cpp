// Camera rays in packets of four next to Embree's, on one thread: the nearest triangles of a wavy
// ring. Both trace the same rays by turns, so that a busy machine slows both. The column
// "share_of_embree" is our rate divided by Embree's; the goal is at least 0.5.
#include <benchmark/benchmark.h>
#include <embree3/rtcore.h>

#include <chrono>

#include "../tests/zyn/renderers/Ring.h"
#include "zyn/ray/RayPacket4.h"
#include "zyn/scene/Scene.h"
#include "zyn/scene/TreeWalk.h"

namespace {

using namespace ZYN;

double Seconds(std::chrono::steady_clock::time_point since) {
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - since).count();
}

class EmbreeMesh {
public:
    explicit EmbreeMesh(const OwnedMesh& mesh) {
        RTCGeometry geometry = rtcNewGeometry(mDevice, RTC_GEOMETRY_TYPE_TRIANGLE);
        fill(geometry, RTC_BUFFER_TYPE_VERTEX, RTC_FORMAT_FLOAT3, mesh.mPositions);
        fill(geometry, RTC_BUFFER_TYPE_INDEX, RTC_FORMAT_UINT3, mesh.mIndices);
        rtcCommitGeometry(geometry);
        rtcAttachGeometry(mScene, geometry);
        rtcReleaseGeometry(geometry);
        rtcCommitScene(mScene);
    }
    ~EmbreeMesh() {
        rtcReleaseScene(mScene);
        rtcReleaseDevice(mDevice);
    }

    // Distances, with 1e16 for a miss.
    float4 trace(const RayPacket4& packet) const {
        alignas(16) static const int kAll[4] = {-1, -1, -1, -1};
        RTCRayHit4 hit = {};
        for (int i = 0; i < 4; ++i) {
            hit.ray.org_x[i] = packet.mOrigin[0][i];
            hit.ray.org_y[i] = packet.mOrigin[1][i];
            hit.ray.org_z[i] = packet.mOrigin[2][i];
            hit.ray.dir_x[i] = packet.mDirection[0][i];
            hit.ray.dir_y[i] = packet.mDirection[1][i];
            hit.ray.dir_z[i] = packet.mDirection[2][i];
            hit.ray.tfar[i] = kBigValuef;
            hit.ray.mask[i] = ~0u;
            hit.hit.geomID[i] = RTC_INVALID_GEOMETRY_ID;
        }
        RTCIntersectContext context;
        rtcInitIntersectContext(&context);
        context.flags = RTC_INTERSECT_CONTEXT_FLAG_COHERENT;
        rtcIntersect4(kAll, mScene, &context, &hit);
        return {hit.ray.tfar[0], hit.ray.tfar[1], hit.ray.tfar[2], hit.ray.tfar[3]};
    }

private:
    template <class T>
    void fill(RTCGeometry geometry, RTCBufferType type, RTCFormat format,
              const std::vector<T>& from) {
        void* buffer =
            rtcSetNewGeometryBuffer(geometry, type, 0, format, 3 * sizeof(T), from.size() / 3);
        std::copy(from.begin(), from.end(), static_cast<T*>(buffer));
    }

    RTCDevice mDevice = rtcNewDevice(nullptr);
    RTCScene mScene = rtcNewScene(mDevice);
};

// One ray for each pixel, from an eye above the ring.
std::vector<RayPacket4> MakePackets() {
    constexpr int kSize = 1024;
    std::vector<RayPacket4> packets;
    for (int y = 0; y < kSize; y += 2)
        for (int x = 0; x < kSize; x += 2) {
            RayPacket4 packet;
            for (int i = 0; i < 4; ++i) {
                const float4 eye(0.5f, 0.5f, 2, 1);
                const float4 to((x + i % 2 + 0.5f) / kSize, (y + i / 2 + 0.5f) / kSize, 0, 1);
                const float4 direction = withoutZeros(normalize(to - eye));
                for (int axis = 0; axis < 3; ++axis) {
                    packet.mOrigin[axis][i] = eye[axis];
                    packet.mDirection[axis][i] = direction[axis];
                }
            }
            for (int axis = 0; axis < 3; ++axis)
                packet.mInverseDirection[axis] = reciprocal(packet.mDirection[axis]);
            packet.mMinDistance = float4(0.0f);
            packet.mMaxDistance = float4(kBigValuef);
            packets.push_back(packet);
        }
    return packets;
}

void Packets(benchmark::State& state) {
    const Ref<OwnedMesh> mesh = MakeRing(static_cast<int>(state.range(0)));
    const Ref<Scene> scene(new Scene);
    scene->setRoot(Place(mesh, new PlainShader));
    const RayQueryTree& tree = *scene->prepareRayQuery();
    const EmbreeMesh embree(*mesh);
    std::vector<RayPacket4> packets = MakePackets();

    double ours = 0, theirs = 0;
    int hits = 0, different = 0;
    for (auto _ : state) {
        hits = different = 0;
        const auto start = std::chrono::steady_clock::now();
        for (RayPacket4& packet : packets) {
            packet.mnHitMask = 0;
            std::ranges::fill(packet.mpHit, nullptr);
            traceTreePacket4<CULL_NONE>(tree, &packet);
        }
        const double time = Seconds(start);
        ours += time;
        state.SetIterationTime(time);

        const auto embreeStart = std::chrono::steady_clock::now();
        for (const RayPacket4& packet : packets) {
            const float4 distances = embree.trace(packet);
            for (int i = 0; i < 4; ++i) {
                const bool hit = distances[i] < kBigValuef;
                hits += hit;
                different += hit != (packet.mpHit[i] != nullptr) ||
                             (hit && std::abs(distances[i] - packet.mClosestDistance[i]) > 1e-4f);
            }
        }
        theirs += Seconds(embreeStart);
    }
    const double traced = static_cast<double>(state.iterations()) * packets.size() * 4;
    state.counters["share_of_embree"] = theirs / ours;
    state.counters["Mrays_s"] = traced / ours * 1e-6;
    state.counters["hits"] = hits;
    state.counters["different"] = different;
}

BENCHMARK(Packets)
    ->ArgName("triangles")
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

} // namespace
