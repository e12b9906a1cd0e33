// How long a person waits for a picture. UntilClean renders until the noise is below a limit, and
// prints the time and the passes that it took. FirstPicture prints the time until there is anything
// to see of a large model, which is mostly preparation.
//
// Noise is the root mean square difference to the converged picture, where 1 is white. It leaves
// out the edges of what is brighter than white, like a lamp panel or the sun in a mirror: there a
// single pixel is off by more than a thousand others together.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>
#include <numbers>
#include <string>
#include <vector>

#include "Seconds.h"
#include "host/samples/SampleScenes.h"
#include "host/samples/Studio.h"

namespace {

constexpr int kWidth = 960, kHeight = 640;
constexpr int kConverged = 512; // passes
constexpr Color kWhite = {0.7f, 0.7f, 0.7f, 1};

// Rooms differ in their light, and in whether their walls throw it back.
void AddRoom(Studio& studio, bool bounces) {
    constexpr float kSide = 4;
    const auto paint = [&](const Color& color) {
        const auto material = studio.MakeMaterial(color);
        material->setParameter("Diffuse Inter-reflection", bounces);
        return material;
    };
    const auto wall = [&](const Color& color, const Surface& surface) {
        studio.Place(MakeSurface(surface, 1, 1), paint(color));
    };
    const auto at = [](float t) { return kSide * (t - 0.5f); };
    wall(kWhite, [&](float u, float v) { return QelVector3{at(u), 0, -at(v)}; });
    wall(kWhite, [&](float u, float v) { return QelVector3{at(u), kSide, at(v)}; });
    wall(kWhite, [&](float u, float v) { return QelVector3{at(u), kSide * v, at(0)}; });
    wall({0.7f, 0.1f, 0.1f, 1}, [&](float u, float v) {
        return QelVector3{at(0), kSide * v, -at(u)};
    });
    wall({0.1f, 0.6f, 0.1f, 1}, [&](float u, float v) {
        return QelVector3{at(1), kSide * v, at(u)};
    });
    studio.Place(MakeBox({1.2f, 2.2f, 1.2f}), paint(kWhite), {-0.9f, 0, -0.9f}, 20);
    studio.Place(MakeBall(0.7f), paint(kWhite), {1, 0.7f, 0.6f});
    studio.LookFrom({0, 2, 9.5f}, {0, 2, 0}, 34);
}

void BuildKnot(Studio& studio) {
    studio.Place(MakeKnot(2.6f), studio.MakeMaterial({0.7f, 0.5f, 0.3f, 1}), {0, 1.5f, 0});
    studio.Place(MakeFloor(12), studio.MakeMaterial(kWhite));
    studio.AddLamp({2, 5, 3}, 0.8f, {0.9f, 0.9f, 0.9f, 1});
    studio.LookFrom({0, 3, 8}, {0, 1.3f, 0}, 34);
}

void BuildPanelRoom(Studio& studio) {
    AddRoom(studio, false);
    const auto panel = studio.MakeMaterial({0, 0, 0, 1});
    panel->setParameter("Emissive", 9.0f, 8.2f, 7.0f, 1.0f);
    const auto below = [](float u, float v) {
        return QelVector3{1.8f * (u - 0.5f), 3.98f, 1.8f * (v - 0.5f)};
    };
    studio.Place(MakeSurface(below, 1, 1), panel);
    studio.AddGlowingSurfaces();
}

void BuildBrightRoom(Studio& studio) {
    AddRoom(studio, true);
    studio.AddLamp({0, 3.2f, 0}, 0.6f, {0.9f, 0.82f, 0.7f, 1});
}

void BuildSky(Studio& studio) {
    for (const SampleScene& scene : SampleScenes())
        if (scene.name == std::string("under-the-sky")) scene.build(&studio);
}

// Two million triangles.
void BuildLargeModel(Studio& studio) {
    const auto bumpy = [](float u, float v) {
        constexpr float kPi = std::numbers::pi_v<float>;
        const float around = 2 * kPi * u, height = kPi * (v - 0.5f);
        const float radius = 1.5f + 0.05f * std::sin(24 * around) * std::sin(24 * height);
        return QelVector3{radius * std::cos(height) * std::sin(around), radius * std::sin(height),
                          radius * std::cos(height) * std::cos(around)};
    };
    studio.Place(MakeSurface(bumpy, 1400, 715), studio.MakeMaterial(kWhite), {0, 1.5f, 0});
    studio.Place(MakeFloor(12), studio.MakeMaterial(kWhite));
    studio.AddLamp({2, 5, 3}, 0.8f, {0.9f, 0.9f, 0.9f, 1});
    studio.LookFrom({0, 3, 8}, {0, 1.3f, 0}, 34);
}

// A picture that people see: over black, and no brighter than white.
class Picture {
public:
    explicit Picture(const std::vector<float>& rgba) : fRgba(rgba) {}

    float Seen(int pixel, int channel) const {
        return std::min(fRgba[4 * pixel + channel], 1.0f) * fRgba[4 * pixel + 3];
    }

    // Whether something brighter than white is at most two pixels away, as far as samples reach.
    bool IsNearGlow(int x, int y) const {
        constexpr int kReach = 2;
        for (int row = std::max(y - kReach, 0); row <= std::min(y + kReach, kHeight - 1); ++row)
            for (int column = std::max(x - kReach, 0); column <= std::min(x + kReach, kWidth - 1);
                 ++column)
                if (IsGlowing(row * kWidth + column)) return true;
        return false;
    }

private:
    bool IsGlowing(int pixel) const {
        const float* rgb = &fRgba[4 * pixel];
        return std::max({rgb[0], rgb[1], rgb[2]}) > 1.02f; // what is just white has some noise
    }

    std::vector<float> fRgba;
};

double Noise(const Picture& picture, const Picture& converged) {
    double sum = 0;
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x) {
            if (converged.IsNearGlow(x, y)) continue;
            for (int channel = 0; channel < 3; ++channel) {
                const int pixel = y * kWidth + x;
                const double off = picture.Seen(pixel, channel) - converged.Seen(pixel, channel);
                sum += off * off;
            }
        }
    return std::sqrt(sum / (3.0 * kWidth * kHeight));
}

struct Subject {
    const char* name;
    void (*build)(Studio&);
    std::vector<double> limits; // of the noise
};
const Subject kSubjects[] = {{"knot under a round lamp", BuildKnot, {0.02, 0.005}},
                             {"room under a panel light", BuildPanelRoom, {0.02, 0.005}},
                             {"room with a lamp and bright walls", BuildBrightRoom, {0.02, 0.01}},
                             {"balls under a sky with a sun", BuildSky, {0.04, 0.02}}};

// The least number of passes, up to a quarter of a power of two.
int CountPasses(Studio& studio, const Picture& converged, double limit) {
    const auto isClean = [&](int passes) {
        return Noise(Picture(studio.Photograph(kWidth, kHeight, passes)), converged) <= limit;
    };
    int enough = 1;
    while (enough < kConverged && !isClean(enough))
        enough *= 2;
    for (int step = enough / 4; step > 0 && step >= enough / 8; step /= 2)
        if (isClean(enough - step)) enough -= step;
    return enough;
}

void UntilClean(benchmark::State& state, const Subject& subject, double limit) {
    static std::map<const char*, Picture> converged; // for the subject's other limits
    Studio studio;
    subject.build(studio);
    if (!converged.contains(subject.name))
        converged.emplace(subject.name, Picture(studio.Photograph(kWidth, kHeight, kConverged)));
    const int passes = CountPasses(studio, converged.at(subject.name), limit);
    for (auto _ : state)
        state.SetIterationTime(Seconds([&] { studio.Photograph(kWidth, kHeight, passes); }));
    state.counters["passes"] = passes;
}

void FirstPicture(benchmark::State& state) {
    for (auto _ : state) {
        Studio studio;
        BuildLargeModel(studio);
        state.SetIterationTime(Seconds([&] { studio.Photograph(kWidth, kHeight, 1); }));
    }
}
BENCHMARK(FirstPicture)
    ->Name("first picture of 2 million triangles")
    ->UseManualTime()
    ->Iterations(3)
    ->Unit(benchmark::kMillisecond);

const bool kRegistered = [] {
    for (const Subject& subject : kSubjects)
        for (const double limit : subject.limits) {
            char name[80];
            std::snprintf(name, sizeof name, "%s, noise %.3f", subject.name, limit);
            benchmark::RegisterBenchmark(name, UntilClean, subject, limit)
                ->UseManualTime()
                ->Iterations(3)
                ->Unit(benchmark::kMillisecond);
        }
    return true;
}();

} // namespace
