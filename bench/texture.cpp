// Texels a second from tiles that are present, on 1 to 8 threads, next to a plain array that holds
// the same image. Reading takes no lock, so each thread should be as fast as one alone: compare the
// processor time for each texel.
#include <benchmark/benchmark.h>

#include <memory>

#include "tests/zyn/textures/TestImage.h"

namespace {

using namespace ZYN;

constexpr int32_t kSize = 1024;

struct LoadedImage {
    LoadedImage() {
        for (int32_t y = 0; y < kSize; y += 128)
            for (int32_t x = 0; x < kSize; x += 128)
                mpTexture->fetchTexel({float(x) / kSize, float(y) / kSize}, 0);
    }

    Allocator mAllocator;
    const Ref<IContext> mpContext = CreateContext(&mAllocator);
    const Ref<TestImage<uint32_t>> mpImage{new TestImage<uint32_t>(
        kSize, kSize, [](int32_t x, int32_t y) { return uint32_t(x * 31 + y); })};
    const Ref<Texture2D> mpTexture = CreateTexture(*mpContext, "Texture2D4ub", mpImage);
};

const LoadedImage& Image() {
    static const LoadedImage image;
    return image;
}

// Neighbouring pixels read neighbouring texels, along lines that cross the whole image.
template <class Fetch>
void FetchAlongLines(benchmark::State& state, Fetch fetch) {
    float2 uv{static_cast<float>(state.thread_index()) * 0.1f, 0};
    for (auto _ : state) {
        for (int i = 0; i < 1000; ++i) {
            uv = uv + float2{0.9f / kSize, 0.37f / kSize};
            benchmark::DoNotOptimize(fetch(uv));
        }
        uv = {uv.x - std::floor(uv.x), uv.y - std::floor(uv.y)};
    }
    state.SetItemsProcessed(state.iterations() * 1000);
}

void Texture(benchmark::State& state, TEXEL_FILTER filter) {
    const Texture2D& texture = *Image().mpTexture.get();
    FetchAlongLines(state, [&](float2 uv) { return texture.fetchTexel(uv, 0, WRAP_UV, filter); });
}

void PlainArray(benchmark::State& state) {
    const uint32_t* pixels = Image().mpImage->mPixels.data();
    const auto color = [&](uint32_t x, uint32_t y) {
        const uint32_t c = pixels[(y % kSize) * kSize + x % kSize];
        return float4(float(c & 255), float(c >> 8 & 255), float(c >> 16 & 255), float(c >> 24)) *
               (1.0f / 255);
    };
    FetchAlongLines(state, [&](float2 uv) {
        const float x = (uv.x - std::floor(uv.x)) * kSize + kSize - 0.5f;
        const float y = (uv.y - std::floor(uv.y)) * kSize + kSize - 0.5f;
        const auto left = static_cast<uint32_t>(x), top = static_cast<uint32_t>(y);
        const float wx = x - static_cast<float>(left), wy = y - static_cast<float>(top);
        const float4 above = color(left, top) * (1 - wx) + color(left + 1, top) * wx;
        const float4 below = color(left, top + 1) * (1 - wx) + color(left + 1, top + 1) * wx;
        return above * (1 - wy) + below * wy;
    });
}

BENCHMARK(PlainArray);
BENCHMARK_CAPTURE(Texture, nearest, FILTER_NEAREST);
BENCHMARK_CAPTURE(Texture, bilinear, FILTER_BILINEAR)->ThreadRange(1, 8);

} // namespace
