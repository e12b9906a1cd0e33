// How long a person waits for a clean picture: passes and seconds until its noise, as the root mean
// square against the converged picture, is below a limit.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>

#include "Seconds.h"
#include "host/samples/Studio.h"

namespace {

constexpr int kWidth = 480, kHeight = 320;
constexpr int kConverged = 2048; // passes

void AddRoom(Studio& studio) {
    constexpr float kSide = 4;
    const auto wall = [&](const Colour& colour, const Surface& surface) {
        studio.Place(MakeSurface(surface, 1, 1), studio.MakeMaterial(colour));
    };
    const auto at = [](float t) { return kSide * (t - 0.5f); };
    const Colour white = {0.7f, 0.7f, 0.7f, 1};
    wall(white, [&](float u, float v) { return QelVector3{at(u), 0, -at(v)}; });
    wall(white, [&](float u, float v) { return QelVector3{at(u), kSide, at(v)}; });
    wall(white, [&](float u, float v) { return QelVector3{at(u), kSide * v, at(0)}; });
    wall({0.7f, 0.1f, 0.1f, 1}, [&](float u, float v) {
        return QelVector3{at(0), kSide * v, -at(u)};
    });
    wall({0.1f, 0.6f, 0.1f, 1}, [&](float u, float v) {
        return QelVector3{at(1), kSide * v, at(u)};
    });
    studio.Place(MakeBox({1.2f, 2.2f, 1.2f}), studio.MakeMaterial(white), {-0.9f, 0, -0.9f}, 20);
    studio.Place(MakeBall(0.7f), studio.MakeMaterial(white), {1, 0.7f, 0.6f});
    studio.LookFrom({0, 2, 9.5f}, {0, 2, 0}, 34);
}

void BuildKnot(Studio& studio) {
    studio.Place(MakeKnot(2.6f), studio.MakeMaterial({0.7f, 0.5f, 0.3f, 1}), {0, 1.5f, 0});
    studio.Place(MakeFloor(12), studio.MakeMaterial({0.7f, 0.7f, 0.7f, 1}));
    studio.AddLamp({2, 5, 3}, 0.8f, {0.9f, 0.9f, 0.9f, 1});
    studio.LookFrom({0, 3, 8}, {0, 1.3f, 0}, 34);
}

void BuildPanelRoom(Studio& studio) {
    AddRoom(studio);
    const auto panel = studio.MakeMaterial({0, 0, 0, 1});
    panel->setParameter("Emissive", 9.0f, 8.2f, 7.0f, 1.0f);
    const auto below = [](float u, float v) {
        return QelVector3{1.8f * (u - 0.5f), 3.98f, 1.8f * (v - 0.5f)};
    };
    studio.Place(MakeSurface(below, 1, 1), panel);
    studio.AddGlowingSurfaces();
}

struct Subject {
    const char* name;
    void (*build)(Studio&);
};
constexpr Subject kSubjects[] = {{"knot under a round lamp", BuildKnot},
                                 {"room under a panel light", BuildPanelRoom}};

// Over black: what is almost clear hardly shows.
double Noise(const std::vector<float>& picture, const std::vector<float>& converged) {
    const auto seen = [](const std::vector<float>& from, size_t pixel, int channel) {
        return std::min(from[4 * pixel + channel], 1.0f) * from[4 * pixel + 3];
    };
    const size_t pixels = picture.size() / 4;
    double sum = 0;
    for (size_t pixel = 0; pixel < pixels; ++pixel)
        for (int channel = 0; channel < 3; ++channel) {
            const double off = seen(picture, pixel, channel) - seen(converged, pixel, channel);
            sum += off * off;
        }
    return std::sqrt(sum / static_cast<double>(3 * pixels));
}

// The range is the scene, and the limit in thousandths of white.
void UntilClean(benchmark::State& state) {
    const Subject& subject = kSubjects[state.range(0)];
    const double limit = static_cast<double>(state.range(1)) / 1000;
    Studio studio;
    subject.build(studio);
    const std::vector<float> converged = studio.Photograph(kWidth, kHeight, kConverged);
    const auto isClean = [&](int passes) {
        return Noise(studio.Photograph(kWidth, kHeight, passes), converged) <= limit;
    };
    int enough = 1;
    while (enough < kConverged && !isClean(enough))
        enough *= 2;
    for (int step = enough / 4; step > 0; step /= 2)
        if (isClean(enough - step)) enough -= step;
    for (auto _ : state)
        state.SetIterationTime(Seconds([&] { studio.Photograph(kWidth, kHeight, enough); }));
    state.counters["passes"] = enough;
    state.SetLabel(subject.name);
}
BENCHMARK(UntilClean)
    ->ArgNames({"scene", "thousandths"})
    ->ArgsProduct({{0, 1}, {20, 5}})
    ->UseManualTime()
    ->Iterations(5)
    ->Unit(benchmark::kMillisecond);

} // namespace
