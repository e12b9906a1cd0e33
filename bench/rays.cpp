// Rays against triangles next to Embree: closest hit and any hit of single rays, rays from surfaces
// to a lamp, and camera rays in packets of four, on one thread, on the same mesh with the same
// rays, by turns, so that a busy machine slows both. The column "rate" is our rays per second
// divided by Embree's; the goal is 1, and never less than a half. Preparing a scene of 200,000
// triangles has to take less than a second, of two million less than ten, and a flat plane no
// longer than anything else.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "BumpyBall.h"
#include "EmbreeScene.h"
#include "RayScenes.h"
#include "Seconds.h"
#include "zyn/rayquery/TreeWalk.h"
#include "zyn/scene/Scene.h"

namespace {

using namespace ZYN;

constexpr int kImageSize = 512;

Ref<Scene> MakeScene(const Ref<OwnedMesh>& mesh) {
    const Ref<Scene> scene(new Scene);
    scene->setRoot(Place(mesh, Ref<IShader>(new PlainShader)));
    return scene;
}

void Prepare(benchmark::State& state, const Ref<OwnedMesh>& mesh) {
    for (auto _ : state) {
        const Ref<Scene> scene = MakeScene(mesh);
        if (!scene->prepareRayQuery()) state.SkipWithError("no memory");
    }
    state.counters["triangles"] = mesh->getFaceCount();
}

void PrepareBall(benchmark::State& state) { Prepare(state, MakeBall(state.range(0))); }
void PreparePlane(benchmark::State& state) {
    Prepare(state, MakeSquare(static_cast<uint32_t>(std::sqrt(state.range(0) / 2.0))));
}

struct Line {
    float4 mOrigin, mDirection;
};

// Rows of an image that the ball fills, or from everywhere around the ball to anywhere inside.
std::vector<Line> MakeLines(bool coherent) {
    std::mt19937 engine;
    std::uniform_real_distribution<float> unit(-1, 1);
    const auto anywhere = [&] { return float4(unit(engine), unit(engine), unit(engine), 0); };
    std::vector<Line> lines;
    for (int i = 0; i < kImageSize * kImageSize; ++i) {
        const float x = (i % kImageSize + 0.5f) / kImageSize * 2 - 1;
        const float z = (i / kImageSize + 0.5f) / kImageSize * 2 - 1;
        const float4 from = coherent ? float4(0.3f, -3, 0.2f, 0) : normalize(anywhere()) * 2;
        const float4 to = coherent ? float4(x, 0, z, 0) : anywhere();
        lines.push_back({from + float4(0, 0, 0, 1), normalize(to - from)});
    }
    return lines;
}

// The same rays, four for each block of 2 x 2 pixels.
std::vector<RayPacket4> MakePackets(const std::vector<Line>& image) {
    std::vector<RayPacket4> packets;
    for (int y = 0; y < kImageSize; y += 2)
        for (int x = 0; x < kImageSize; x += 2) {
            RayPacket4 packet;
            for (int i = 0; i < 4; ++i) {
                const Line& line = image[(y + i / 2) * kImageSize + x + i % 2];
                const float4 direction = withoutZeros(line.mDirection);
                for (int axis = 0; axis < 3; ++axis) {
                    packet.mOrigin[axis][i] = line.mOrigin[axis];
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

// A model in our tree and in Embree's, which has its default quality.
struct InBothTrees {
    explicit InBothTrees(const Ref<OwnedMesh>& mesh) : mpMesh(mesh) {}

    const Ref<OwnedMesh> mpMesh;
    const EmbreeScene mEmbree{*mpMesh};
    const Ref<Scene> mpScene = MakeScene(mpMesh);
    const RayQueryTree& mTree = *mpScene->prepareRayQuery();
};

// A query is one ray or several. `ours` and `theirs` write an answer for each of its rays.
template <int kRays = 1, class Query, class Ours, class Theirs>
void Compare(benchmark::State& state, std::vector<Query> queries, Ours&& ours, Theirs&& theirs) {
    std::vector<float> answers(queries.size() * kRays), expected(answers.size());
    const auto run = [&](auto& trace, std::vector<float>* to) {
        return Seconds([&] {
            for (size_t i = 0; i < queries.size(); ++i)
                trace(queries[i], &(*to)[i * kRays]);
        });
    };
    double ourTime = 0, theirTime = 0;
    for (auto _ : state) {
        const double time = run(ours, &answers);
        ourTime += time;
        state.SetIterationTime(time);
        theirTime += run(theirs, &expected);
    }
    int hits = 0, different = 0;
    for (size_t i = 0; i < answers.size(); ++i) {
        hits += expected[i] > 0;
        different += std::abs(expected[i] - answers[i]) > 1e-4f;
    }
    const double traced = static_cast<double>(state.iterations()) * answers.size();
    state.counters["rate"] = theirTime / ourTime;
    state.counters["ns_ray"] = ourTime * 1e9 / traced;
    state.counters["ns_embree"] = theirTime * 1e9 / traced;
    state.counters["hits"] = hits;
    state.counters["different"] = different;
}

void ClosestHit(benchmark::State& state) {
    const InBothTrees ball(MakeBall(state.range(0)));
    Ray ray;
    Compare(
        state, MakeLines(state.range(1)),
        [&](const Line& line, float* distance) {
            ray.setLine(line.mOrigin, line.mDirection);
            ray.mfTMax = kBigValuef;
            ray.mpHit = nullptr;
            traceTreeClosest<CULL_NONE>(ball.mTree, &ray);
            *distance = ray.mpHit ? ray.mfTMax : -1;
        },
        [&](const Line& line, float* distance) {
            *distance = ball.mEmbree.closest(line.mOrigin, line.mDirection);
        });
}

void AnyHit(benchmark::State& state) {
    const InBothTrees ball(MakeBall(state.range(0)));
    Ray ray;
    Compare(
        state, MakeLines(state.range(1)),
        [&](const Line& line, float* isHit) {
            ray.setLine(line.mOrigin, line.mDirection);
            *isHit = traceTreeAny<CULL_NONE>(ball.mTree, ray) != nullptr;
        },
        [&](const Line& line, float* isHit) {
            *isHit = ball.mEmbree.any(line.mOrigin, line.mDirection);
        });
}

// From wherever rays met the model to a lamp.
void ShadowRays(benchmark::State& state, Ref<OwnedMesh> (*makeMesh)(int)) {
    constexpr float kBeforeLamp = 0.999f, kOffSurface = 1e-4f;
    const InBothTrees model(makeMesh(state.range(0)));
    const float4 lamp(0.2f, 0.3f, 0.25f, 1);
    std::vector<Line> lines;
    for (const Line& line : MakeLines(false)) {
        Ray ray(line.mOrigin, line.mDirection);
        traceTreeClosest<CULL_NONE>(model.mTree, &ray);
        if (!ray.mpHit) continue;
        const float4 point = ray.pointAt(ray.mfTMax * (1 - kOffSurface));
        lines.push_back({point, lamp - point});
    }
    Ray ray;
    Compare(
        state, lines,
        [&](const Line& line, float* isHit) {
            ray.setLine(line.mOrigin, line.mDirection);
            ray.mfTMax = kBeforeLamp;
            *isHit = traceTreeAny<CULL_NONE>(model.mTree, ray) != nullptr;
        },
        [&](const Line& line, float* isHit) {
            *isHit = model.mEmbree.any(line.mOrigin, line.mDirection, kBeforeLamp);
        });
}

void Packets(benchmark::State& state) {
    const InBothTrees ball(MakeBall(state.range(0)));
    Compare<4>(
        state, MakePackets(MakeLines(true)),
        [&](RayPacket4& packet, float* distances) {
            packet.mnHitMask = 0;
            std::ranges::fill(packet.mpHit, nullptr);
            traceTreePacket4<CULL_NONE>(ball.mTree, &packet);
            for (int i = 0; i < 4; ++i)
                distances[i] = packet.mpHit[i] ? packet.mClosestDistance[i] : -1;
        },
        [&](const RayPacket4& packet, float* distances) {
            _mm_storeu_ps(distances, ball.mEmbree.closest4(packet));
        });
}

BENCHMARK(PrepareBall)->Arg(200'000)->Arg(2'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(PreparePlane)->Arg(1'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(ClosestHit)
    ->ArgNames({"triangles", "coherent"})
    ->ArgsProduct({{20'000, 200'000, 2'000'000}, {1, 0}})
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK(AnyHit)
    ->ArgNames({"triangles", "coherent"})
    ->ArgsProduct({{20'000, 200'000, 2'000'000}, {1, 0}})
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ShadowRays, tube, MakeTube)
    ->Arg(200'000)
    ->Arg(2'000'000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ShadowRays, shards, MakeShards)
    ->Arg(200'000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ShadowRays, rooms, MakeRooms)
    ->Arg(200'000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK(Packets)
    ->ArgName("triangles")
    ->Arg(20'000)
    ->Arg(200'000)
    ->Arg(2'000'000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

} // namespace
