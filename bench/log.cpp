// What a log call costs while nobody logs. The same work is done with and without a call for each
// piece of it, in turns, so that a busy machine slows both. The column "x_silent" is the time with
// the calls divided by the time without them; the goal is 1.00, within what the clock can tell.
#include <benchmark/benchmark.h>

#include <chrono>
#include <random>
#include <vector>

#include "base/QelLog.h"
#include "math/matrix/QelMatrix.h"

namespace {

constexpr int kPieces = 32;
constexpr int kMatricesPerPiece = 1000; // a mesh of this many points

// One function for both ways, so that the loops are the same machine code.
__attribute__((noinline)) double SecondsOfWork(bool logs, const std::vector<QelMatrix>& matrices,
                                               std::vector<QelMatrix>* out) {
    const auto start = std::chrono::steady_clock::now();
    for (int piece = 0; piece < kPieces; ++piece) {
        if (logs) QelLogPrint("Piece %d of %d: %f\n", piece, kPieces, (*out)[0].m[0]);
        for (int i = 1; i < kMatricesPerPiece; ++i)
            (*out)[i] = matrices[i] * matrices[i - 1];
        benchmark::ClobberMemory();
    }
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void WorkWithLogCalls(benchmark::State& state) {
    std::mt19937 engine;
    std::uniform_real_distribution<float> value(-1, 1);
    std::vector<QelMatrix> matrices(kMatricesPerPiece);
    for (QelMatrix& matrix : matrices)
        for (float& element : matrix.m)
            element = value(engine);
    std::vector<QelMatrix> out(kMatricesPerPiece);

    double seconds[2] = {}; // without and with the calls
    bool logsFirst = false;
    for (auto _ : state) {
        logsFirst = !logsFirst;
        for (bool logs : {logsFirst, !logsFirst}) {
            const double time = SecondsOfWork(logs, matrices, &out);
            seconds[logs] += time;
            if (logs) state.SetIterationTime(time);
        }
    }
    state.counters["x_silent"] = seconds[true] / seconds[false];
}

void LogCall(benchmark::State& state) {
    int piece = 0;
    for (auto _ : state)
        QelLogPrint("Piece %d of %d: %f\n", ++piece, kPieces, 0.5);
}

BENCHMARK(WorkWithLogCalls)->UseManualTime();
BENCHMARK(LogCall);

} // namespace
