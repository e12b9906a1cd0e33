// Camera rays in packets of four next to Embree's, on one thread: the nearest triangles of a bumpy
// ball. Both trace the same rays by turns, so that a busy machine slows both. The column "rate" is
// our rays per second divided by Embree's; the goal is at least a half.
#include <benchmark/benchmark.h>

#include <chrono>

#include "BumpyBall.h"
#include "EmbreeScene.h"
#include "zyn/rayquery/TreeWalk.h"
#include "zyn/scene/Scene.h"

namespace {

using namespace ZYN;

double Seconds(std::chrono::steady_clock::time_point since) {
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - since).count();
}

// One ray for each pixel of an image that the ball fills.
std::vector<RayPacket4> MakePackets() {
    constexpr int kSize = 512;
    const float4 eye(0.3f, -3, 0.2f, 1);
    std::vector<RayPacket4> packets;
    for (int y = 0; y < kSize; y += 2)
        for (int x = 0; x < kSize; x += 2) {
            RayPacket4 packet;
            for (int i = 0; i < 4; ++i) {
                const float4 to((x + i % 2 + 0.5f) / kSize * 2 - 1, 0,
                                (y + i / 2 + 0.5f) / kSize * 2 - 1, 1);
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
    const Ref<OwnedMesh> mesh = MakeBall(static_cast<int>(state.range(0)));
    const EmbreeScene embree(*mesh);
    const Ref<Scene> scene(new Scene);
    scene->setRoot(Place(mesh, new PlainShader));
    const RayQueryTree& tree = *scene->prepareRayQuery();
    std::vector<RayPacket4> packets = MakePackets();

    double ours = 0, theirs = 0;
    int hits = 0, different = 0;
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        for (RayPacket4& packet : packets) {
            packet.mnHitMask = 0;
            std::ranges::fill(packet.mpHit, nullptr);
            traceTreePacket4<CULL_NONE>(tree, &packet);
        }
        const double time = Seconds(start);
        ours += time;
        state.SetIterationTime(time);

        hits = different = 0;
        const auto embreeStart = std::chrono::steady_clock::now();
        for (const RayPacket4& packet : packets) {
            const float4 distances = embree.closest4(packet);
            for (int i = 0; i < 4; ++i) {
                const float distance = packet.mpHit[i] ? packet.mClosestDistance[i] : -1;
                hits += distance >= 0;
                different += std::abs(distance - distances[i]) > 1e-4f;
            }
        }
        theirs += Seconds(embreeStart);
    }
    const double traced = static_cast<double>(state.iterations()) * packets.size() * 4;
    state.counters["rate"] = theirs / ours;
    state.counters["ns_ray"] = ours * 1e9 / traced;
    state.counters["ns_embree"] = theirs * 1e9 / traced;
    state.counters["hits"] = hits;
    state.counters["different"] = different;
}

BENCHMARK(Packets)
    ->ArgName("triangles")
    ->Arg(20'000)
    ->Arg(200'000)
    ->Arg(2'000'000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

} // namespace
