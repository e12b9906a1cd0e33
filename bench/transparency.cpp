// The order in which see-through triangles are drawn, next to the standard library's sort of as
// many floats. The column "of_sort" is our time divided by the sort's; the goal is at most 1.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <vector>

#include "Seconds.h"
#include "gl/passes/QelFarthestFirst.h"

namespace {

void OrderTriangles(benchmark::State& state) {
    std::mt19937 random;
    std::uniform_real_distribution<float> distance(1, 100);
    std::vector<float> depths(size_t(state.range(0)));
    std::ranges::generate(depths, [&] { return distance(random); });

    double ours = 1, sorts = 1;
    for (auto _ : state) {
        ours = std::min(
            ours, Seconds([&] { benchmark::DoNotOptimize(QelFarthestFirst(depths).data()); }));
        std::vector<float> sorted = depths;
        sorts = std::min(sorts, Seconds([&] { std::ranges::stable_sort(sorted); }));
    }
    state.counters["of_sort"] = ours / sorts;
}
BENCHMARK(OrderTriangles)->Arg(1000000)->Unit(benchmark::kMicrosecond);

} // namespace
