// What a first picture leaves in memory, and the most that it takes on the way: bytes for each
// triangle next to Embree, which keeps vertices, faces and a tree; and textures next to the plain
// size of their images. The goals are 120 bytes, 160 on the way, and 1.3 times the images.
#include <benchmark/benchmark.h>
#include <malloc.h>
#include <unistd.h>

#include <array>
#include <cmath>
#include <fstream>
#include <optional>
#include <string>

#include "../tests/raytrace/HostStage.h"
#include "BumpyBall.h"
#include "EmbreeScene.h"
#include "Seconds.h"
#include "records/QelTextureKey.h"

namespace {

// The process's memory, and the most since the last reset.
class Memory {
public:
    // The trim gives free heap pages back first, so that leftovers of earlier work do not raise
    // the baseline and hide later growth.
    Memory() {
        malloc_trim(0);
        mdBefore = read("VmRSS:");
        std::ofstream("/proc/self/clear_refs") << 5; // resets the peak
    }
    // Trims again, so that only memory still in use counts, not what the allocator holds on to.
    double grown() const {
        malloc_trim(0);
        return read("VmRSS:") - mdBefore;
    }
    // The peak belongs to the whole process, and each new Memory resets it. Read it before making
    // the next one, as Triangles does.
    double peak() const { return read("VmHWM:") - mdBefore; }

private:
    static double read(const std::string& wanted) {
        std::ifstream status("/proc/self/status");
        // Goes through the file word by word and tries to read a number only after the wanted
        // label. The kernel reports kilobytes, so 2000 becomes 2,048,000 bytes. A label that is
        // not found gives 0.
        for (std::string name; status >> name;)
            if (double kilobytes; name == wanted && status >> kilobytes) return 1024 * kilobytes;
        return 0;
    }
    double mdBefore;
};

void Triangles(benchmark::State& state) {
    constexpr int kAcross = 1400, kUp = 700;
    constexpr double kTriangles = 2.0 * kAcross * kUp;
    HostStage stage(64, 64);
    stage.AddMaterial({0.8f, 0.8f, 0.8f});
    const auto ball = [](float u, float v) {
        const float around = 2 * float(M_PI) * u, up = float(M_PI) * (v - 0.5f);
        const float radius = 1 + 0.05f * std::sin(20 * around) * std::sin(20 * up);
        return QelVector3{radius * std::cos(up) * std::sin(around), radius * std::sin(up),
                          radius * std::cos(up) * std::cos(around)};
    };
    stage.AddSurface(ball, kAcross, kUp, 0);
    // Made before either Memory, like the stage, so that the source meshes are in both baselines
    // and only what each ray tracer adds is counted.
    const ZYN::Ref<OwnedMesh> mesh = MakeBall(int(kTriangles));
    for (auto _ : state) {
        QelRayTracer tracer;
        const Memory ours;
        stage.Render(&tracer);
        state.counters["peak"] = ours.peak() / kTriangles;
        state.counters["bytes"] = ours.grown() / kTriangles;

        // Declared outside the measured span and filled within it. It is still alive when grown()
        // reads the memory; a temporary would already have given its tree back.
        std::optional<EmbreeScene> embree;
        const Memory theirs;
        embree.emplace(*mesh);
        state.counters["embree_peak"] = theirs.peak() / kTriangles;
        state.counters["embree"] = theirs.grown() / kTriangles;
    }
}

// Many large images, all served from one, in the sizes that a host has at hand.
class ImageHost {
public:
    static constexpr int kSize = 2048;

    explicit ImageHost(HostStage* stage) {
        // Halves from 2048 down to 1, which makes 12 levels. The index is the number of halvings,
        // and Answer relies on that.
        for (int size = kSize; size > 0; size /= 2)
            fLevels.push_back(std::vector<std::array<uint8_t, 4>>(size_t(size) * size));
        for (auto& level : fLevels)
            for (size_t i = 0; i < level.size(); ++i)
                level[i] = {uint8_t(i), uint8_t(i >> 8), 128, 255};
        // The state now holds a bare pointer to this object, so it must neither move nor die
        // before the last render.
        stage->state->getTextureSizeFunction = GetSize;
        stage->state->getTextureFunction = GetPixels;
        stage->state->appData = this;
    }

private:
    static int16_t GetSize(const QelTextureKey*, QelDrawBuffer* buffer, void*) {
        buffer->sceneSize = {kSize, kSize};
        buffer->bitsPerPixel = 8;
        buffer->rowBytes = 4 * kSize;
        return 0;
    }
    static int16_t GetPixels(const QelTextureKey*, QelDrawBuffer* buffer, void* host) {
        return static_cast<ImageHost*>(host)->Answer(buffer);
    }
    int16_t Answer(QelDrawBuffer* buffer) {
        const int size = buffer->sceneSize.width;
        // The requested width must be a power of two from 1 to 2048, and images are square. A
        // width of 512 gives 2048 / 512 = 4, whose logarithm is 2, the third level.
        const auto& level = fLevels[size_t(std::log2(kSize / size))];
        QelRect& area = buffer->tileRect;
        // A right edge of 0 stands for no tile, and the whole level is delivered.
        if (!area.right) area = {0, 0, size, size};
        // One buffer serves all answers: the pixels handed out last only until the next request,
        // which overwrites them. They are packed to the tile's width, four floats a pixel, so a
        // tile of 64 x 64 takes 16,384 floats.
        fAnswer.resize(4 * size_t(area.right - area.left) * (area.bottom - area.top));
        float* to = fAnswer.data();
        for (int y = area.top; y < area.bottom; ++y)
            for (int x = area.left; x < area.right; ++x)
                for (const uint8_t channel : level[size_t(y) * size + x])
                    *to++ = float(channel) / 255;
        buffer->pixels = reinterpret_cast<uint8_t*>(fAnswer.data());
        return 0;
    }

    std::vector<std::vector<std::array<uint8_t, 4>>> fLevels;
    std::vector<float> fAnswer;
};

// Pictures on a wall, each large in its file. From near, one of them fills the view.
void Textures(benchmark::State& state, bool fromNear) {
    constexpr int kRow = 8, kImages = 60;
    HostStage stage(1600, 1000);
    ImageHost host(&stage);
    stage.state->renderQuality = kRenderQualityHigh;
    for (int i = 0; i < kImages; ++i) {
        QelTextureMatProp& map = stage.AddMaterial({1, 1, 1}).maps[QelDiffuseMap];
        // The callbacks ignore the key, but separate numbers make these 60 different textures to
        // the renderer, although their texels are the same.
        map.textureID = i;
        // Both divisions by kRow are of integers. Image 59 is in column 3 of row 7, so its corner
        // is at (-1, 3); 0.9 below leaves a gap between neighbours.
        const float left = float(i % kRow) - kRow / 2, bottom = float(i / kRow) - kRow / 2;
        stage.AddSurface(
            [=](float u, float v) {
                return QelVector3{left + 0.9f * u, bottom + 0.9f * v, 0};
            },
            1, 1, i);
    }
    stage.AddLight(kQelLightInfinite, {0, 0, 5}, {0, 0, 0});
    stage.LookFrom({0, 0, fromNear ? 1.5f : 12.0f}, {0, 0, 0}, 40);
    // Only the full size at four bytes a pixel, about 1.007 billion bytes in all; the smaller
    // levels are not in it.
    constexpr double kBytes = 4.0 * ImageHost::kSize * ImageHost::kSize * kImages;
    for (auto _ : state) {
        QelRayTracer tracer;
        const Memory memory;
        const double first = Seconds([&] { stage.Render(&tracer); });
        state.SetIterationTime(first);
        // Read before the second render, so that it covers the first picture alone. That second
        // render uses the same tracer, and the ratio shows what the first one spent on
        // preparation.
        state.counters["times_images"] = memory.grown() / kBytes;
        state.counters["times_second"] = first / Seconds([&] { stage.Render(&tracer); });
    }
}

// The time shown here spans both ray tracers and the memory readings, so the counters are the
// result. They are assigned, not summed: with more iterations only the last would remain.
BENCHMARK(Triangles)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Textures, far, false)
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Textures, near, true)
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

} // namespace
