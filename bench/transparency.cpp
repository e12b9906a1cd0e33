// The order in which see-through triangles are drawn, next to the standard library's sort of as
// many floats. The column "of_sort" is our time divided by the sort's; the goal is at most 1.
// Large panes divide the space into cells that are kept apart.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <numeric>
#include <random>
#include <vector>

#include "Seconds.h"
#include "gl/passes/transparency/QelFarthestFirst.h"

namespace {

void OrderTriangles(benchmark::State& state) {
    std::mt19937 random;
    std::uniform_real_distribution<float> distance(1, 100);
    std::vector<float> depths(size_t(state.range(0)));
    std::ranges::generate(depths, [&] { return distance(random); });

    const auto cellCount = uint32_t(state.range(1));
    std::vector<uint32_t> cells(depths.size()), places(cellCount);
    std::ranges::generate(cells, [&] { return uint32_t(random() % cellCount); });
    std::iota(places.begin(), places.end(), 0);

    double ours = 1, sorts = 1;
    for (auto _ : state) {
        ours = std::min(ours, Seconds([&] {
                            const auto order = QelFarthestFirst(depths, cells, places);
                            benchmark::DoNotOptimize(order.data());
                        }));
        std::vector<float> sorted = depths;
        sorts = std::min(sorts, Seconds([&] { std::ranges::stable_sort(sorted); }));
    }
    state.counters["of_sort"] = ours / sorts;
}
BENCHMARK(OrderTriangles)->Args({1000000, 1})->Args({1000000, 100})->Unit(benchmark::kMicrosecond);

} // namespace
