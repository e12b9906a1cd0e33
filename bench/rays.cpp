// Rays against triangles next to Embree: closest hit and any hit of single rays on one thread, on
// the same mesh with the same rays, by turns, so that a busy machine slows both. The column "rate"
// is our rays per second divided by Embree's; the goal is 1, and never less than a half. Preparing
// a scene of 200,000 triangles has to take less than a second, of two million less than ten, and a
// flat plane no longer than anything else.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cmath>
#include <random>

#include "BumpyBall.h"
#include "EmbreeScene.h"
#include "zyn/rayquery/TreeWalk.h"
#include "zyn/scene/Scene.h"

namespace {

using namespace ZYN;

constexpr int kImageSize = 512;

double Seconds(std::chrono::steady_clock::time_point since) {
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - since).count();
}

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

template <class Ours, class Theirs>
void Compare(benchmark::State& state, const std::vector<Line>& lines, Ours&& ours,
             Theirs&& theirs) {
    std::vector<float> answers(lines.size());
    double ourTime = 0, theirTime = 0;
    int hits = 0, different = 0;
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        for (size_t i = 0; i < lines.size(); ++i)
            answers[i] = ours(lines[i]);
        const double time = Seconds(start);
        ourTime += time;
        state.SetIterationTime(time);

        hits = different = 0;
        const auto theirStart = std::chrono::steady_clock::now();
        for (size_t i = 0; i < lines.size(); ++i) {
            const float answer = theirs(lines[i]);
            hits += answer > 0;
            different += std::abs(answer - answers[i]) > 1e-4f;
        }
        theirTime += Seconds(theirStart);
    }
    const double traced = static_cast<double>(state.iterations()) * lines.size();
    state.counters["rate"] = theirTime / ourTime;
    state.counters["ns_ray"] = ourTime * 1e9 / traced;
    state.counters["ns_embree"] = theirTime * 1e9 / traced;
    state.counters["hits"] = hits;
    state.counters["different"] = different;
}

void ClosestHit(benchmark::State& state) {
    const Ref<OwnedMesh> mesh = MakeBall(state.range(0));
    const EmbreeScene embree(*mesh);
    const Ref<Scene> scene = MakeScene(mesh);
    const RayQueryTree& tree = *scene->prepareRayQuery();
    Ray ray;
    Compare(
        state, MakeLines(state.range(1)),
        [&](const Line& line) {
            ray.setLine(line.mOrigin, line.mDirection);
            ray.mfTMax = kBigValuef;
            ray.mpHit = nullptr;
            traceTreeClosest<CULL_NONE>(tree, &ray);
            return ray.mpHit ? ray.mfTMax : -1;
        },
        [&](const Line& line) { return embree.closest(line.mOrigin, line.mDirection); });
}

void AnyHit(benchmark::State& state) {
    const Ref<OwnedMesh> mesh = MakeBall(state.range(0));
    const EmbreeScene embree(*mesh);
    const Ref<Scene> scene = MakeScene(mesh);
    const RayQueryTree& tree = *scene->prepareRayQuery();
    Ray ray;
    Compare(
        state, MakeLines(state.range(1)),
        [&](const Line& line) {
            ray.setLine(line.mOrigin, line.mDirection);
            return traceTreeAny<CULL_NONE>(tree, ray) != nullptr;
        },
        [&](const Line& line) { return embree.any(line.mOrigin, line.mDirection); });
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

} // namespace
