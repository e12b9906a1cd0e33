// Tubes of a printer's path next to Embree's round curves: how long a million take to build, and
// the closest hit of single rays on one thread. Both trace the same rays by turns, so that a busy
// machine slows both. The column "x_embree" is our time divided by Embree's; the goal is at most 6.
// Building a million has to take less than a second.
#include <benchmark/benchmark.h>

#include <memory>
#include <random>

#include "EmbreeScene.h"
#include "Seconds.h"
#include "tests/zyn/primitives/Toolpath.h"
#include "zyn/ray/Ray.h"
#include "zyn/scene/PrimitiveCollection.h"

namespace {

using namespace ZYN;

Ref<PrimitiveCollection> BuildCollection(const Toolpath& toolpath) {
    const Ref<PrimitiveCollection> collection(new PrimitiveCollection);
    collection->beginPrimitives();
    toolpath.addTo(collection.get());
    collection->endPrimitives();
    return collection;
}

void Build(benchmark::State& state) {
    const Toolpath toolpath(static_cast<int>(state.range(0)));
    for (auto _ : state)
        BuildCollection(toolpath);
    state.counters["segments"] = toolpath.segmentCount();
}

class EmbreeCurves : public EmbreeScene {
public:
    explicit EmbreeCurves(const Toolpath& toolpath) {
        std::vector<float4> vertices;
        std::vector<unsigned> indices;
        std::vector<unsigned char> neighbours; // a joint needs no ball on either side
        for (const Toolpath::Path& path : toolpath.paths()) {
            const size_t count = path.mPoints.size() + path.mbClosed;
            for (size_t i = 0; i < count; ++i) {
                const PathPoint& p = path.mPoints[i % path.mPoints.size()];
                if (i + 1 < count) {
                    indices.push_back(static_cast<unsigned>(vertices.size()));
                    neighbours.push_back((i > 0 ? RTC_CURVE_FLAG_NEIGHBOR_LEFT : 0) |
                                         (i + 2 < count ? RTC_CURVE_FLAG_NEIGHBOR_RIGHT : 0));
                }
                vertices.emplace_back(p.mPosition[0], p.mPosition[1], p.mPosition[2], p.mfRadius);
            }
        }
        RTCGeometry geometry = rtcNewGeometry(mDevice, RTC_GEOMETRY_TYPE_ROUND_LINEAR_CURVE);
        fill(geometry, RTC_BUFFER_TYPE_VERTEX, RTC_FORMAT_FLOAT4, vertices);
        fill(geometry, RTC_BUFFER_TYPE_INDEX, RTC_FORMAT_UINT, indices);
        fill(geometry, RTC_BUFFER_TYPE_FLAGS, RTC_FORMAT_UCHAR, neighbours);
        build(geometry);
    }
};

// Rays to points in the tower's middle plane: rows of an image, or from everywhere to anywhere.
std::vector<Ray> MakeRays(const Toolpath& toolpath, bool coherent) {
    constexpr int kSize = 256;
    const float reach = toolpath.height() / 2;
    const float4 middle(0, 0, reach, 1);
    std::mt19937 engine;
    std::uniform_real_distribution<float> unit(-1, 1);
    std::vector<Ray> rays;
    for (int i = 0; i < kSize * kSize; ++i) {
        float x = static_cast<float>(i % kSize) / kSize * 2 - 1;
        float z = static_cast<float>(i / kSize) / kSize * 2 - 1;
        float4 from = middle + float4(reach, 2 * reach, reach / 2, 0);
        if (!coherent) {
            x = unit(engine);
            z = unit(engine);
            from = middle + float4(unit(engine), unit(engine), unit(engine), 0) * (2 * reach);
        }
        const float4 to = middle + float4(x * Toolpath::kRadius, 0, z * reach, 0);
        rays.emplace_back(from, normalize(to - from));
    }
    return rays;
}

void ClosestHit(benchmark::State& state) {
    const Toolpath toolpath(static_cast<int>(state.range(0)));
    const Ref<PrimitiveCollection> collection = BuildCollection(toolpath);
    const EmbreeCurves embree(toolpath);
    const std::vector<Ray> rays = MakeRays(toolpath, state.range(1));
    double ours = 0, theirs = 0;
    int hits = 0, different = 0;
    for (auto _ : state) {
        hits = different = 0;
        std::vector<float> distances;
        distances.reserve(rays.size());
        const double time = Seconds([&] {
            for (Ray ray : rays)
                distances.push_back(collection->traceClosest(&ray) ? ray.mfTMax : -1);
        });
        ours += time;
        state.SetIterationTime(time);

        theirs += Seconds([&] {
            for (size_t i = 0; i < rays.size(); ++i) {
                const float distance = embree.closest(rays[i].mOrigin, rays[i].mDirection);
                hits += distance >= 0;
                different += std::abs(distance - distances[i]) > 0.01f;
            }
        });
    }
    const double traced = static_cast<double>(state.iterations()) * rays.size();
    state.counters["x_embree"] = ours / theirs;
    state.counters["ns_ray"] = ours * 1e9 / traced;
    state.counters["hits"] = hits;
    state.counters["different"] = different;
}

BENCHMARK(Build)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(ClosestHit)
    ->ArgNames({"segments", "coherent"})
    ->ArgsProduct({{100'000, 1'000'000}, {1, 0}})
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

} // namespace
