// Rays against triangles next to Embree, on one thread, with the same mesh and the same rays:
// closest hits of a camera's rays and of random ones, rays from surfaces to a lamp, and camera rays
// in packets of four; and preparing a scene, on all threads. Both take turns, so that a busy
// machine slows both, and medians count. The column "rate" is Embree's time divided by ours: the
// goal is 1 for rays, 1.2 for packets, and half for the preparation. Embree builds its tree at the
// quality that the label tells: its default, but the high one for rooms, where long walls stand
// among small things.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <optional>
#include <random>
#include <string>

#include "BumpyBall.h"
#include "EmbreeScene.h"
#include "RayScenes.h"
#include "Seconds.h"
#include "zyn/rayquery/TreeWalk.h"
#include "zyn/scene/Scene.h"

namespace {

using namespace ZYN;

// Each measurement gets a mesh from a Model, has both tracers build trees over it, and passes a
// list of queries with two small functions to Compare, which times each function over the whole
// list and then counts the answers that disagree. Prepare goes without queries and feeds its build
// times straight to Times, which turns them into medians and a rate. All measurements are
// registered while the program's globals are initialised, before main runs. MakeLines and
// MakePackets share the image size, which has to be even so that blocks of 2 x 2 pixels cover it.
constexpr int kImageSize = 512;

struct Model {
    const char* mpName;
    Ref<OwnedMesh> (*mpMake)(int triangles);
    // Decides three things: where the camera stands, where random rays start, and which quality
    // Embree builds at.
    bool mbFromInside = false; // looked at from among its things
};
constexpr Model kBall{"ball", MakeBall}, kTube{"tube", MakeTube}, kShards{"shards", MakeShards},
    kRooms{"rooms", MakeRooms, true};
// MakeSquare gets the root of half the count, rounded down: 1,000,000 triangles give 707. The
// lambda captures nothing, so it converts to the plain function pointer that Model holds.
const Model kPlane{"plane", [](int triangles) {
                       return MakeSquare(static_cast<uint32_t>(std::sqrt(triangles / 2.0)));
                   }};

RTCBuildQuality QualityFor(const Model& model) {
    return model.mbFromInside ? RTC_BUILD_QUALITY_HIGH : RTC_BUILD_QUALITY_MEDIUM;
}

Ref<Scene> MakeScene(const Ref<OwnedMesh>& mesh) {
    const Ref<Scene> scene(new Scene);
    scene->setRoot(Place(mesh, Ref<IShader>(new PlainShader)));
    return scene;
}

// A model in our tree and in Embree's.
struct InBothTrees {
    InBothTrees(const Model& model, int triangles)
        : mpMesh(model.mpMake(triangles)), mEmbree(*mpMesh, QualityFor(model)) {}

    // Members are constructed in the order they stand here, and each needs an earlier one: Embree
    // and the scene read the mesh, and the tree comes from the scene. The tree is only a
    // reference, so the scene is kept next to it.
    const Ref<OwnedMesh> mpMesh;
    const EmbreeScene mEmbree;
    const Ref<Scene> mpScene = MakeScene(mpMesh);
    const RayQueryTree& mTree = *mpScene->prepareRayQuery();
};

// How long both take, by turns.
class Times {
public:
    // Our time is also the one the library shows for the iteration.
    void add(benchmark::State* state, double ours, double theirs) {
        state->SetIterationTime(ours);
        mOurs.push_back(ours);
        mTheirs.push_back(theirs);
    }
    // Needs at least one added pair. Medians of 30 ms for Embree and 20 ms for ours give a rate of
    // 1.5, so more is better for us.
    void report(benchmark::State* state, const Model& model) {
        state->SetLabel(QualityFor(model) == RTC_BUILD_QUALITY_HIGH ? "Embree: high quality"
                                                                    : "Embree: default quality");
        state->counters["rate"] = median(&mTheirs) / median(&mOurs);
    }
    double ours() { return median(&mOurs); }
    double theirs() { return median(&mTheirs); }

private:
    // Reorders the times, which is harmless because the two lists are never matched pair by pair.
    // Nine times give the fifth smallest; an even count gives the upper of the two in the middle.
    static double median(std::vector<double>* times) {
        const auto middle = times->begin() + times->size() / 2;
        std::nth_element(times->begin(), middle, times->end());
        return *middle;
    }

    std::vector<double> mOurs, mTheirs;
};

void Prepare(benchmark::State& state, const Model& model, int triangles) {
    const Ref<OwnedMesh> mesh = model.mpMake(triangles);
    Times times;
    for (auto _ : state) {
        // A new scene for each turn, made outside the timed part, so that no tree from the turn
        // before can be reused.
        const Ref<Scene> scene = MakeScene(mesh);
        const double ours = Seconds([&] { benchmark::DoNotOptimize(scene->prepareRayQuery()); });
        // The optional lets Embree's scene be built inside the timed function but destroyed after
        // it, so that the cleanup isn't counted.
        std::optional<EmbreeScene> embree;
        times.add(&state, ours, Seconds([&] { embree.emplace(*mesh, QualityFor(model)); }));
    }
    times.report(&state, model);
}

// The direction need not have length 1: distances along a line count in lengths of its direction,
// which ShadowRays relies on.
struct Line {
    float4 mOrigin, mDirection;
};

// Rows of an image that the model fills, or from everywhere around it, or in it, to anywhere
// inside.
std::vector<Line> MakeLines(const Model& model, bool coherent) {
    // The engine starts from its default seed, so each call for the same model gives the same
    // lines.
    std::mt19937 engine;
    std::uniform_real_distribution<float> unit(-1, 1);
    const auto anywhere = [&] {
        const float4 point(unit(engine), unit(engine), unit(engine), 0);
        // Inside a model, heights stay between 0.01 and 0.29, while x and y span -1 to 1.
        return model.mbFromInside ? float4(point.x, point.y, 0.15f + 0.14f * point.z, 0) : point;
    };
    const float4 camera = model.mbFromInside ? float4(-0.72f, -0.45f, 0.2f, 0) //
                                             : float4(0.3f, -3, 0.2f, 0);
    std::vector<Line> lines;
    for (int i = 0; i < kImageSize * kImageSize; ++i) {
        // Through the middle of a pixel: column 0 gives about -0.999 and column 511 about 0.999.
        const float x = (i % kImageSize + 0.5f) / kImageSize * 2 - 1;
        const float z = (i / kImageSize + 0.5f) / kImageSize * 2 - 1;
        float4 from = camera, to(x, 0, z, 0);
        if (!coherent) {
            // Starts lie on a sphere of radius 2, outside the cube that holds the targets, whose
            // corners are only about 1.73 from the middle.
            from = model.mbFromInside ? anywhere() : normalize(anywhere()) * 2;
            to = anywhere();
        } else if (model.mbFromInside) {
            // The camera looks along +x at an image one unit ahead, turned towards +y: y runs from
            // about -0.3 to 1.3.
            to = from + float4(1, 0.5f + 0.8f * x, 0.8f * z - 0.1f, 0);
        }
        // Points are kept with w = 0 until here, so that their difference is a pure direction;
        // only the origin gets w = 1.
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
                // Zeros have to go before the reciprocal is taken below, or it would be infinite.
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

// A query is one ray or several. `ours` and `theirs` write an answer for each of its rays.
template <int kRays = 1, class Query, class Ours, class Theirs>
void Compare(benchmark::State& state, const Model& model, std::vector<Query> queries, Ours&& ours,
             Theirs&& theirs) {
    // Answers lie flat, kRays for each query, so query i writes from i * kRays on.
    std::vector<float> answers(queries.size() * kRays), expected(answers.size());
    const auto run = [&](auto& trace, std::vector<float>* to) {
        return Seconds([&] {
            for (size_t i = 0; i < queries.size(); ++i)
                trace(queries[i], &(*to)[i * kRays]);
        });
    };
    Times times;
    for (auto _ : state) {
        // Ours runs in a statement of its own, so it always goes first; the order of two arguments
        // in one call would be open.
        const double time = run(ours, &answers);
        times.add(&state, time, run(theirs, &expected));
    }
    int hits = 0, different = 0;
    // Compares the answers of the last turn, outside the timing. Misses of -1 and shadow answers
    // of 0 don't count as hits, and a shadow answer that disagrees is off by 1, far above the
    // tolerance.
    for (size_t i = 0; i < answers.size(); ++i) {
        hits += expected[i] > 0;
        different += std::abs(expected[i] - answers[i]) > 1e-4f;
    }
    times.report(&state, model);
    // The median is for the whole list: 0.1 s for 262,144 rays is about 381 ns each.
    state.counters["ns_ray"] = times.ours() * 1e9 / answers.size();
    state.counters["ns_embree"] = times.theirs() * 1e9 / answers.size();
    state.counters["hits"] = hits;
    state.counters["different"] = different;
}

template <bool kCoherent>
void ClosestHit(benchmark::State& state, const Model& model, int triangles) {
    const InBothTrees trees(model, triangles);
    Ray ray;
    Compare(
        state, model, MakeLines(model, kCoherent),
        [&](const Line& line, float* distance) {
            // One ray serves all queries, and tracing leaves its hit and its shortened reach in
            // it, so both are reset each time.
            ray.setLine(line.mOrigin, line.mDirection);
            ray.mfTMax = kBigValuef;
            ray.mpHit = nullptr;
            traceTreeClosest<CULL_NONE>(trees.mTree, &ray);
            *distance = ray.mpHit ? ray.mfTMax : -1;
        },
        [&](const Line& line, float* distance) {
            *distance = trees.mEmbree.closest(line.mOrigin, line.mDirection);
        });
}

// From wherever random rays meet the model to a lamp.
void ShadowRays(benchmark::State& state, const Model& model, int triangles) {
    constexpr float kBeforeLamp = 0.999f, kOffSurface = 1e-4f;
    const InBothTrees trees(model, triangles);
    const float4 lamp(0.2f, 0.3f, 0.25f, 1);
    std::vector<Line> lines;
    for (const Line& line : MakeLines(model, false)) {
        Ray ray(line.mOrigin, line.mDirection);
        traceTreeClosest<CULL_NONE>(trees.mTree, &ray);
        if (!ray.mpHit) continue;
        // Stops slightly short of the surface, at 1.9998 for a hit at 2, so that the shadow ray
        // doesn't start on the triangle it left.
        const float4 point = ray.pointAt(ray.mfTMax * (1 - kOffSurface));
        // Not normalized: the lamp lies at distance 1 along the line, so a reach of kBeforeLamp
        // ends just before it for each start. Rays that missed are left out, so there may be fewer
        // queries than pixels.
        lines.push_back({point, lamp - point});
    }
    Ray ray;
    Compare(
        state, model, lines,
        [&](const Line& line, float* isHit) {
            ray.setLine(line.mOrigin, line.mDirection);
            ray.mfTMax = kBeforeLamp;
            *isHit = traceTreeAny<CULL_NONE>(trees.mTree, ray) != nullptr;
        },
        [&](const Line& line, float* isHit) {
            *isHit = trees.mEmbree.any(line.mOrigin, line.mDirection, kBeforeLamp);
        });
}

void Packets(benchmark::State& state, const Model& model, int triangles) {
    const InBothTrees trees(model, triangles);
    Compare<4>(
        state, model, MakePackets(MakeLines(model, true)),
        [&](RayPacket4& packet, float* distances) {
            // Compare traces the same packets again each turn, so the hits of the last turn must
            // be cleared first.
            packet.mnHitMask = 0;
            std::ranges::fill(packet.mpHit, nullptr);
            traceTreePacket4<CULL_NONE>(trees.mTree, &packet);
            for (int i = 0; i < 4; ++i)
                distances[i] = packet.mpHit[i] ? packet.mClosestDistance[i] : -1;
        },
        [&](const RayPacket4& packet, float* distances) {
            // Unaligned, since the answers are plain floats in a vector.
            _mm_storeu_ps(distances, trees.mEmbree.closest4(packet));
        });
}

using Measure = void (*)(benchmark::State&, const Model&, int triangles);

void Register(const char* name, Measure measure, const Model& model, int triangles) {
    const std::string full =
        std::string(name) + "/" + model.mpName + "/" + std::to_string(triangles);
    // The model is captured by reference and used when the benchmark runs, long after this call,
    // so it has to be a global. The rest is copied.
    const auto run = [=, &model](benchmark::State& state) { measure(state, model, triangles); };
    benchmark::RegisterBenchmark(full.c_str(), run)
        ->UseManualTime()
        ->Iterations(9)
        ->Unit(benchmark::kMillisecond);
}

[[maybe_unused]] const bool kAreRegistered = [] {
    // The pairs hold references, so Register gets the global models and not copies that die with
    // this function.
    const std::pair<const Model&, int> kScenes[] = {{kBall, 200'000},   {kTube, 200'000},
                                                    {kTube, 2'000'000}, {kShards, 200'000},
                                                    {kRooms, 20'000},   {kRooms, 200'000}};
    const std::pair<const char*, Measure> kMeasures[] = {{"Prepare", Prepare},
                                                         {"ClosestCoherent", ClosestHit<true>},
                                                         {"ClosestRandom", ClosestHit<false>},
                                                         {"Shadow", ShadowRays},
                                                         {"Packets", Packets}};
    for (const auto& [name, measure] : kMeasures)
        for (const auto& [model, triangles] : kScenes)
            Register(name, measure, model, triangles);
    Register("Prepare", Prepare, kPlane, 1'000'000);
    return true;
}();

} // namespace
