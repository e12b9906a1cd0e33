// The 4x4 product and the inverses next to Eigen's fixed-size float matrices. Each pair takes turns
// on the same data within one measurement, so that a busy machine slows both. The column "x_eigen"
// is our time divided by Eigen's; the goal is at most 1.2.
#include <benchmark/benchmark.h>

#include <Eigen/Dense>
#include <chrono>
#include <random>
#include <vector>

#include "math/matrix/QelMatrix.h"

namespace {

constexpr int kMatrices = 1024; // inputs and results stay in the second-level cache

// Rotations, scales and translations at random: well-conditioned, and none is like the next.
const std::vector<QelMatrix>& Transforms() {
    static const std::vector<QelMatrix> transforms = [] {
        std::mt19937 engine;
        std::uniform_real_distribution<float> value(0.5f, 3);
        std::vector<QelMatrix> result(kMatrices);
        const auto vector = [&] { return QelVector3{value(engine), value(engine), value(engine)}; };
        for (QelMatrix& m : result)
            m = Translation(vector()) * RotationXYZ(vector()) * Scaling(vector());
        return result;
    }();
    return transforms;
}

std::vector<QelSSEMatrix> AlignedTransforms() { return {Transforms().begin(), Transforms().end()}; }

std::vector<Eigen::Matrix4f> EigenTransforms() {
    std::vector<Eigen::Matrix4f> result;
    for (const QelMatrix& m : Transforms())
        result.emplace_back(Eigen::Map<const Eigen::Matrix4f>(m.m));
    return result;
}

// Calls both operations for every matrix and its successor.
template <typename Ours, typename Eigens>
void Compare(benchmark::State& state, Ours ours, Eigens eigens) {
    const auto seconds = [](auto operation) {
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < kMatrices; ++i)
            operation(i, (i + 1) % kMatrices);
        benchmark::ClobberMemory();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
    double oursTotal = 0, eigenTotal = 0;
    for (auto _ : state) {
        const double time = seconds(ours);
        eigenTotal += seconds(eigens);
        oursTotal += time;
        state.SetIterationTime(time);
    }
    state.counters["x_eigen"] = oursTotal / eigenTotal;
    state.counters["ns_each"] = oursTotal * 1e9 / (double(state.iterations()) * kMatrices);
}

void Product(benchmark::State& state) {
    const std::vector<QelMatrix>& ours = Transforms();
    const std::vector<Eigen::Matrix4f> eigens = EigenTransforms();
    std::vector<QelMatrix> out(kMatrices);
    std::vector<Eigen::Matrix4f> eigenOut(kMatrices);
    Compare(
        state, [&](int i, int next) { out[i] = ours[next] * ours[i]; },
        [&](int i, int next) { eigenOut[i].noalias() = eigens[next] * eigens[i]; });
}

void AffineInverse(benchmark::State& state) {
    const std::vector<QelMatrix>& ours = Transforms();
    const std::vector<Eigen::Matrix4f> eigens = EigenTransforms();
    std::vector<QelMatrix> out(kMatrices);
    std::vector<Eigen::Matrix4f> eigenOut(kMatrices);
    Compare(
        state, [&](int i, int) { out[i] = *AffineInverse(ours[i]); },
        [&](int i, int) { eigenOut[i] = eigens[i].inverse(); });
}

void FullInverse(benchmark::State& state) {
    const std::vector<QelSSEMatrix> ours = AlignedTransforms();
    const std::vector<Eigen::Matrix4f> eigens = EigenTransforms();
    std::vector<QelSSEMatrix> out(kMatrices);
    std::vector<Eigen::Matrix4f> eigenOut(kMatrices);
    Compare(
        state, [&](int i, int) { out[i] = *Inverse(ours[i]); },
        [&](int i, int) { eigenOut[i] = eigens[i].inverse(); });
}

BENCHMARK(Product)->UseManualTime();
BENCHMARK(AffineInverse)->UseManualTime();
BENCHMARK(FullInverse)->UseManualTime();

} // namespace
