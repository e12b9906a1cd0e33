#include <gtest/gtest.h>

#include <array>
#include <atomic>
#include <cmath>
#include <limits>
#include <stdexcept>
#include <thread>

#include "../CountingAllocator.h"
#include "../ExpectNear.h"
#include "TestImage.h"
#include "zyn/textures/TextureSampling.h"

namespace {

using namespace ZYN;

constexpr float kInf = std::numeric_limits<float>::infinity();
constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

class Textures : public testing::Test {
protected:
    // Every texel tells where it lies.
    static Ref<TestImage<float4>> positions(int32_t width, int32_t height) {
        return new TestImage<float4>(
            width, height, [](int32_t x, int32_t y) { return float4(float(x), float(y), 0, 1); });
    }

    // The texel at a position of level 0, which isn't blended with its neighbours.
    static float4 texelAt(const Texture2D& texture, float x, float y, FETCH_MODE mode = WRAP_UV) {
        return texture.fetchTexel(
            {(x + 0.5f) / texture.getWidth(), (y + 0.5f) / texture.getHeight()}, 0, mode);
    }

    CountingAllocator mAllocator;
    const Ref<IContext> mpContext = CreateContext(&mAllocator);
};

TEST_F(Textures, EachClassKeepsItsChannels) {
    using Bytes1 = std::array<uint8_t, 1>;
    using Bytes2 = std::array<uint8_t, 2>;
    using Bytes4 = std::array<uint8_t, 4>;
    using Floats2 = std::array<float, 2>;
    const auto check = [&](const char* name, const auto& pixel, const float4& expected,
                           const float4& converted) {
        using Pixel = std::decay_t<decltype(pixel)>;
        const Ref<TestImage<Pixel>> image(
            new TestImage<Pixel>(3, 3, [&](int32_t, int32_t) { return pixel; }));
        const Ref<Texture2D> texture = CreateTexture(*mpContext, name, image);
        for (const TEXEL_FILTER filter : {FILTER_BILINEAR, FILTER_NEAREST})
            for (int32_t level = 0; level < 2; ++level)
                ExpectColor(texture->fetchTexel({0.4f, 0.7f}, level, WRAP_UV, filter), expected,
                            name);
        float4 out;
        texture->convertPixel(&pixel, &out.x);
        ExpectColor(out, converted, name);
    };
    check("Texture2D1ub", Bytes1{51}, {0.2f, 0.2f, 0.2f, 1}, {0.2f, 0.2f, 0.2f, 1});
    check("Texture2D2ub", Bytes2{51, 255}, {0.2f, 0.2f, 0.2f, 1}, {0.2f, 1, 0, 1});
    check("Texture2D4ub", Bytes4{51, 102, 153, 204}, {0.2f, 0.4f, 0.6f, 0.8f},
          {0.2f, 0.4f, 0.6f, 0.8f});
    check("Texture2D1f", 7.5f, {7.5f, 7.5f, 7.5f, 1}, {7.5f, 7.5f, 7.5f, 1});
    check("Texture2D2f", Floats2{7.5f, 3}, {7.5f, 7.5f, 7.5f, 1}, {7.5f, 3, 0, 0});
    check("Texture2D4f", float4(7.5f, -3, 0, 2), {7.5f, -3, 0, 2}, {7.5f, -3, 0, 2});
}

TEST_F(Textures, EveryTexelIsFoundAcrossTiles) {
    const Ref<Texture2D> texture = CreateTexture(*mpContext, "Texture2D4f", positions(600, 300));
    for (const float y : {0, 1, 253, 254, 255, 299})
        for (const float x : {0, 1, 253, 254, 255, 507, 508, 599}) {
            const float4 texel = texelAt(*texture, x, y);
            EXPECT_NEAR(texel.x, x, 1e-3f);
            EXPECT_NEAR(texel.y, y, 1e-3f);
        }
    // Half-way between two texels, on both sides of a tile's edge and round the image's.
    EXPECT_NEAR(texelAt(*texture, 253.5f, 9).x, 253.5f, 1e-3f);
    EXPECT_NEAR(texelAt(*texture, 599.5f, 9).x, 599 / 2.0f, 0.1f);
    EXPECT_NEAR(texelAt(*texture, 9, -0.5f).y, 299 / 2.0f, 0.1f);
}

TEST_F(Textures, AddressingOutsideTheImage) {
    const Ref<Texture2D> texture = CreateTexture(*mpContext, "Texture2D4f", positions(100, 100));
    struct Case {
        FETCH_MODE mode;
        float2 uv, same;
    };
    for (const Case& c : {Case{WRAP_UV, {1.25f, -0.75f}, {0.25f, 0.25f}},
                          Case{CLAMP_UV, {1.25f, -3}, {0.995f, 0.005f}},
                          Case{WRAP_U_CLAMP_V, {1.25f, 0}, {0.25f, 0.005f}}})
        ExpectColor(texture->fetchTexel(c.uv, 0, c.mode), texture->fetchTexel(c.same, 0));
}

TEST_F(Textures, AnyCoordinateAndLevelIsAnswered) {
    for (const int32_t size : {1, 2, 254, 255, 508}) {
        const Ref<Texture2D> texture =
            CreateTexture(*mpContext, "Texture2D4f", positions(size, size));
        for (const float u : {-1e-9f, 1.0f, 0.99999994f, 1e30f, -8388609.0f, kInf, -kInf, kNaN})
            for (const FETCH_MODE mode : {WRAP_UV, WRAP_U_CLAMP_V, CLAMP_UV})
                for (const TEXEL_FILTER filter : {FILTER_BILINEAR, FILTER_NEAREST})
                    for (const int32_t level : {-1, 0, 1, 99}) {
                        const float4 texel = texture->fetchTexel({u, u}, level, mode, filter);
                        EXPECT_TRUE(texel.x >= 0 && texel.x < size && texel.w == 1) << u;
                    }
        ExpectColor(texture->fetchTexel({kNaN, kInf}, 0), texture->fetchTexel({0, 0}, 0));
    }
}

TEST_F(Textures, LevelsHalveDownToTwoTexels) {
    const Ref<ITexture2D> texture(mpContext->createTexture("Texture2D1ub"));
    for (const auto& [width, height, levels] :
         {std::array{256, 256, 8}, {257, 1, 9}, {2, 2, 1}, {1, 1, 1}, {0, 0, 0}, {-5, 10, 0}}) {
        texture->setSize(width, height);
        EXPECT_EQ(texture->getMipLevelCount(), levels) << width;
    }
    EXPECT_TRUE(texture->setParameter("height", 10) && texture->setParameter("width", 1024));
    EXPECT_EQ(texture->getMipLevelCount(), 10);
}

TEST_F(Textures, CoarseTexelsAreTheAverageOfTheirFour) {
    const Ref<Texture2D> texture = CreateTexture(*mpContext, "Texture2D4f", positions(1024, 1024));
    for (int32_t level = 1; level < 9; ++level) {
        const int32_t size = 1024 >> level;
        for (const int32_t x : {0, size / 2, size - 1}) {
            const float at = (x + 0.5f) / size;
            EXPECT_NEAR(texture->fetchTexel({at, 0.5f / size}, level).x, at * 1024 - 0.5f, 0.01f)
                << level;
        }
    }
}

// Stripes of 4 texels in a size whose levels are odd: seen small, they are an even grey.
TEST_F(Textures, FinePatternsFadeToTheirMean) {
    const Ref<TestImage<float>> stripes(
        new TestImage<float>(1500, 8, [](int32_t x, int32_t) { return x / 4 % 2 ? 1.0f : 0.0f; }));
    const Ref<Texture2D> texture = CreateTexture(*mpContext, "Texture2D1f", stripes);
    for (int32_t level = 4; level < 8; ++level)
        for (int32_t i = 1; i < 40; ++i) {
            const float grey = texture->fetchTexel({i / 40.0f, 0.5f}, level).x;
            EXPECT_NEAR(grey, 0.5f, level == 4 ? 0.16f : 0.08f) << level << ", " << i;
        }
}

// Where bytes can stand for the client's floats, they take a quarter of the memory.
TEST_F(Textures, FloatsThatAreBytesAreKeptAsSuch) {
    const auto bytesFor = [&](float brightest) {
        constexpr int32_t kSize = 1000;
        const Ref<TestImage<float4>> image(
            new TestImage<float4>(kSize, kSize, [=](int32_t x, int32_t y) {
                const bool isLast = x == kSize / 2 && y == kSize / 2;
                return float4(x % 256 / 255.0f, y % 256 / 255.0f, isLast ? brightest : 0, 1);
            }));
        const Ref<Texture2D> texture = CreateTexture(*mpContext, "Texture2D4f", image);
        for (int32_t y = 3; y < kSize; y += 41)
            for (int32_t x = 3; x < kSize; x += 41)
                ExpectColor(texelAt(*texture, x, y), image->at(x, y));
        EXPECT_NEAR(texelAt(*texture, kSize / 2, kSize / 2).z, brightest, 1e-3f);
        uint64_t bytes = 0;
        for (const auto& [block, size] : mAllocator.mBlocks)
            bytes += size;
        mpContext->flushTextureCache();
        return bytes;
    };
    EXPECT_LT(bytesFor(1), 6'000'000u);
    EXPECT_GT(bytesFor(7.5f), 16'000'000u) << "one texel is brighter than white";
}

// A client that makes coarser levels by itself: each is twice as bright as the finer one.
class ShrinkingClient final : public ITexture2D::ICallback {
public:
    bool loadRegion(const TextureRequest& request, ITexture2D::ICallbackHandler* handler,
                    bool) override {
        mnLevels |= 1 << request.mnLevel;
        ++mnRequests;
        if (request.mnLevel == mnMissing) return false;
        std::vector<float> pixels(size_t(request.mnWidth) * request.mnHeight);
        for (size_t i = 0; i < pixels.size(); ++i)
            pixels[i] = float(1 << request.mnLevel) + float(i % request.mnWidth) / 1000;
        handler->setPixels(4, 4 * request.mnWidth, pixels.data());
        return false;
    }
    bool makesLevel(int32_t width, int32_t height) const override {
        return width * height <= 300 * 300;
    }

    int mnLevels = 0, mnRequests = 0, mnMissing = -1;
};

TEST_F(Textures, LevelsComeFromTheClientIfItMakesThem) {
    const Ref<ShrinkingClient> client(new ShrinkingClient);
    const Ref<Texture2D> texture(mpContext->createTexture("Texture2D1f"));
    texture->setSize(1200, 1200);
    texture->setCallback(client);
    for (const float u : {0.001f, 0.2f, 0.9f}) // over two tiles
        EXPECT_NEAR(texture->fetchTexel({u, u}, 2, WRAP_UV, FILTER_NEAREST).x,
                    4 + std::floor(u * 300) / 1000, 1e-5f);
    EXPECT_EQ(client->mnLevels, 1 << 2) << "no finer one was needed";
    EXPECT_EQ(client->mnRequests, 1);

    client->mnMissing = 3;
    EXPECT_NEAR(texture->fetchTexel({0.5f, 0.5f}, 3).x, 4.15f, 0.01f) << "made from the finer one";
    EXPECT_NEAR(texture->fetchTexel({0.5f, 0.5f}, 1).x, 1.3f, 0.3f) << "too large for the client";
    EXPECT_EQ(client->mnLevels, 1 | 1 << 2 | 1 << 3);
}

TEST_F(Textures, AFlatColorStaysTheSameAtAllLevels) {
    for (const int value : {1, 77, 200, 254, 255}) {
        const Ref<TestImage<uint8_t>> image(new TestImage<uint8_t>(
            300, 277, [&](int32_t, int32_t) { return static_cast<uint8_t>(value); }));
        const Ref<Texture2D> texture = CreateTexture(*mpContext, "Texture2D1ub", image);
        EXPECT_NEAR(texture->fetchTexel({0.3f, 0.6f}, 8).x * 255, value, 0.001f);
    }
}

TEST_F(Textures, TheClientIsAskedOnceForEachPieceOfATile) {
    const Ref<TestImage<float4>> image = positions(100, 100);
    const Ref<Texture2D> texture = CreateTexture(*mpContext, "Texture2D4f", image);
    EXPECT_TRUE(image->mRequests.empty());
    for (int i = 0; i < 3; ++i)
        texture->fetchTexel({0.2f * i, 0.5f}, 0);
    std::string asked;
    for (const TextureRequest& r : image->mRequests)
        asked += std::to_string(r.mnWidth) + "x" + std::to_string(r.mnHeight) + " at " +
                 std::to_string(r.mnX) + "," + std::to_string(r.mnY) + "\n";
    EXPECT_EQ(asked,
              "1x1 at 99,99\n1x100 at 99,0\n1x1 at 99,0\n"
              "100x1 at 0,99\n100x100 at 0,0\n100x1 at 0,0\n"
              "1x1 at 0,99\n1x100 at 0,0\n1x1 at 0,0\n");
}

TEST_F(Textures, ChangedRegionsAreLoadedAgainAtAllLevels) {
    // At this size the last tile ends before its border does, on all levels.
    constexpr int32_t kSize = 1000;
    const Ref<TestImage<float4>> image = positions(kSize, kSize);
    const Ref<Texture2D> texture = CreateTexture(*mpContext, "Texture2D4f", image);
    const auto readAll = [&] {
        float sum = 0;
        for (int32_t level = 0; level < 4; ++level) {
            const int32_t size = kSize >> level;
            for (int32_t y = 0; y < size; y += 127 >> level)
                for (int32_t x = 0; x <= size; ++x) // between two texels, and round the edges
                    sum += texture->fetchTexel({float(x) / size, (y + 0.5f) / size}, level).z;
        }
        return sum;
    };
    EXPECT_EQ(readAll(), 0);
    // Next to a tile's edge: the neighbour shows these texels in its border.
    for (const int32_t x : {0, 253, 254, 509, 762, 999}) {
        for (int32_t y = 0; y < kSize; ++y)
            image->at(x, y).z = 64;
        image->mRequests.clear();
        texture->clearCachedTiles(x, 0, 1, kSize);
        const float changed = readAll();
        EXPECT_LT(image->mRequests.size(), 60u); // not the whole image
        mpContext->flushTextureCache();
        EXPECT_EQ(readAll(), changed) << x;
    }
}

TEST_F(Textures, MissingTexelsReadAsAPlaceholder) {
    const float grey = 128 / 255.0f;
    const std::pair<const char*, float4> placeholders[] = {
        {"Texture2D1ub", {grey, grey, grey, 1}}, {"Texture2D2ub", {grey, grey, grey, 1}},
        {"Texture2D4ub", {1, 1, 1, 1}},          {"Texture2D1f", {0.5f, 0.5f, 0.5f, 1}},
        {"Texture2D2f", {0.5f, 0.5f, 0.5f, 1}},  {"Texture2D4f", {0, 1, 0, 1}},
    };
    for (const auto& [name, color] : placeholders) {
        const Ref<Texture2D> texture(mpContext->createTexture(name));
        ExpectColor(texture->fetchTexel({0.5f, 0.5f}, 0), color, "no size");
        ExpectColor(sampleTextureLevel(*texture, {0.5f, 0.5f}, 0), float4(0.0f), "no size");
        texture->setSize(1000, 10);
        ExpectColor(texture->fetchTexel({0.5f, 0.5f}, 3), color, "no client");

        const Ref<TestImage<float4>> image = positions(1000, 10);
        image->mbDelivers = false;
        texture->setCallback(image);
        ExpectColor(texture->fetchTexel({0.5f, 0.5f}, 3), color, "no delivery");
        image->mbDelivers = true;
        EXPECT_NE(texture->fetchTexel({0.5f, 0.5f}, 3).x, color.x) << "delivery";

        const Ref<Texture2D> alone(Ref<Asset>(texture->getType().create()));
        alone->setSize(10, 10);
        alone->setCallback(image);
        ExpectColor(alone->fetchTexel({0.5f, 0.5f}, 0), color, "no cache");
    }
}

// A tile with a piece missing would show what it held before.
TEST_F(Textures, ATileNeedsAllItsPieces) {
    struct HalfHearted final : ITexture2D::ICallback {
        bool loadRegion(const TextureRequest& request, ITexture2D::ICallbackHandler* handler,
                        bool) override {
            const std::vector<float> row(request.mnWidth, 7);
            if (request.mnWidth == 1) handler->setPixels(sizeof(float), 0, row.data());
            return true;
        }
    };
    const Ref<Texture2D> texture(mpContext->createTexture("Texture2D1f"));
    texture->setSize(100, 100);
    texture->setCallback(new HalfHearted);
    EXPECT_EQ(texture->fetchTexel({0.5f, 0.5f}, 0).x, 0.5f);
}

// A picture with placeholders must not pass for a finished one.
TEST_F(Textures, NoMemoryIsNoTexel) {
    const Ref<TestImage<float4>> image = positions(600, 600);
    int failures = 0;
    for (int64_t refuseAfter = 0; refuseAfter < 14; ++refuseAfter) {
        const Ref<Texture2D> texture(mpContext->createTexture("Texture2D4f"));
        mAllocator.mnRefuseAfter = refuseAfter;
        texture->setSize(600, 600);
        texture->setCallback(image);
        try {
            EXPECT_NEAR(texture->fetchTexel({0.5f, 0.5f}, 2).x, 299.5f, 1) << refuseAfter;
        } catch (const std::bad_alloc&) {
            ++failures;
        }
        mAllocator.mnRefuseAfter = -1;
        mpContext->flushTextureCache();
    }
    EXPECT_GT(failures, 3);
}

// A client that gives up after the first pieces of a tile.
class FailingClient final : public ITexture2D::ICallback {
public:
    bool loadRegion(const TextureRequest& request, ITexture2D::ICallbackHandler* handler,
                    bool) override {
        if (mbFails && request.mnX == 0) throw std::runtime_error("no image");
        const std::vector<float> row(request.mnWidth, 7);
        handler->setPixels(sizeof(float), 0, row.data());
        return true;
    }
    bool mbFails = true;
};

TEST_F(Textures, AClientThatThrowsLeavesTheCacheIntact) {
    const Ref<FailingClient> client(new FailingClient);
    const Ref<Texture2D> texture(mpContext->createTexture("Texture2D1f"));
    texture->setSize(100, 100);
    texture->setCallback(client);
    mpContext->setTextureCacheBudget(0);
    for (int i = 0; i < 100; ++i) // more often than the cache has tiles
        EXPECT_THROW(texture->fetchTexel({0.5f, 0.5f}, 2), std::runtime_error);
    texture->setPixels(4, 0, nullptr); // outside a request
    texture->setPixels(4, 0, &client->mbFails);
    client->mbFails = false;
    EXPECT_EQ(texture->fetchTexel({0.5f, 0.5f}, 2).x, 7);
}

// Delivers an image of any size without holding it: texel (x, y) is x + y / 8192.
class ComputedImage final : public ITexture2D::ICallback {
public:
    static float value(int32_t x, int32_t y) {
        return static_cast<float>(x) + static_cast<float>(y) / 8192;
    }
    bool loadRegion(const TextureRequest& request, ITexture2D::ICallbackHandler* handler,
                    bool) override {
        float4* pixel = mPixels.data();
        for (int32_t y = 0; y < request.mnHeight; ++y)
            for (int32_t x = 0; x < request.mnWidth; ++x)
                *pixel++ = float4(value(request.mnX + x, request.mnY + y));
        handler->setPixels(sizeof(float4), request.mnWidth * sizeof(float4), mPixels.data());
        ++mnRequests;
        return true;
    }
    int mnRequests = 0;

private:
    std::vector<float4> mPixels = std::vector<float4>(256 * 256);
};

TEST_F(Textures, TheBudgetLimitsTheMemoryNotTheImage) {
    constexpr int32_t kSize = 4096;
    constexpr uint64_t kMiB = 1 << 20;
    const Ref<ComputedImage> client(new ComputedImage);
    const Ref<Texture2D> texture(mpContext->createTexture("Texture2D4f"));
    texture->setSize(kSize, kSize);
    texture->setCallback(client);
    mpContext->setTextureCacheBudget(64 * kMiB);
    for (int32_t level = texture->getMipLevelCount() - 1; level >= 0; --level) {
        const int32_t size = kSize >> level;
        for (int32_t i = 0; i < 8; ++i) {
            const float at = (static_cast<float>(size * i / 8) + 0.5f) / static_cast<float>(size);
            EXPECT_NEAR(texture->fetchTexel({at, at}, level).x, at * kSize - 0.5f, 1) << level;
        }
    }
    uint64_t used = 0;
    for (const auto& block : mAllocator.mBlocks)
        used += block.second;
    EXPECT_LT(used, 84 * kMiB);
    // A fifth of the tiles fit, so some are loaded again, but not for each texel that needs them.
    EXPECT_LT(client->mnRequests, 5000);
}

TEST_F(Textures, ThreadsThatFightForTilesReadTheRightTexels) {
    constexpr int32_t kSize = 254 * 12; // 144 tiles, of which 64 fit
    const Ref<Texture2D> texture(mpContext->createTexture("Texture2D4f"));
    texture->setSize(kSize, kSize);
    texture->setCallback(new ComputedImage);
    mpContext->setTextureCacheBudget(0);
    std::atomic<int> wrong = 0;
    const auto read = [&](uint32_t seed) {
        for (int i = 0; i < 100000; ++i) {
            // Mostly where the last reads were, so that both ways of reading are in use.
            if (i % 500 == 0) seed = seed * 1664525 + 1013904223;
            const int32_t x = (seed >> 8) % 12 * 254 + i % 254,
                          y = (seed >> 20) % 12 * 254 + i % 251;
            const float4 texel = texture->fetchTexel(
                {(static_cast<float>(x) + 0.5f) / kSize, (static_cast<float>(y) + 0.5f) / kSize}, 0,
                WRAP_UV, FILTER_NEAREST);
            const float value = ComputedImage::value(x, y);
            if (texel.x != value || texel.w != value) ++wrong;
        }
    };
    std::vector<std::jthread> threads;
    for (uint32_t i = 0; i < 8; ++i)
        threads.emplace_back(read, i + 1);
    threads.clear();
    EXPECT_EQ(wrong, 0);
}

TEST_F(Textures, ATextureMayOutliveItsContext) {
    Ref<IContext> context = CreateContext(&mAllocator);
    const Ref<Texture2D> texture = CreateTexture(*context, "Texture2D4f", positions(10, 10));
    EXPECT_EQ(texelAt(*texture, 3, 0).x, 3);
    context = nullptr;
    EXPECT_EQ(texelAt(*texture, 3, 0).x, 3);
}

// A client that reads other places of a texture while it delivers one.
class NestedReader final : public ITexture2D::ICallback {
public:
    bool loadRegion(const TextureRequest& request, ITexture2D::ICallbackHandler* handler,
                    bool) override {
        if (++mnDepth == 1) mpTexture->fetchTexel({0.9f, 0.5f}, 1);
        --mnDepth;
        const std::vector<float> row(request.mnWidth, float(request.mnX));
        handler->setPixels(sizeof(float), 0, row.data());
        return true;
    }
    const Texture2D* mpTexture = nullptr;
    int mnDepth = 0;
};

TEST_F(Textures, AClientMayReadTheTextureWhileItDelivers) {
    const Ref<NestedReader> client(new NestedReader);
    const Ref<Texture2D> texture(mpContext->createTexture("Texture2D1f"));
    client->mpTexture = texture.get();
    texture->setSize(1000, 100);
    texture->setCallback(client);
    EXPECT_EQ(texture->fetchTexel({0.1f, 0.5f}, 0).x, 0);
    EXPECT_EQ(texture->fetchTexel({0.3f, 0.5f}, 0).x, 253);
    texture->fetchTexel({0.9f, 0.5f}, 1);
}

} // namespace
