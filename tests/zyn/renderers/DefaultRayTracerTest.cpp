#include "zyn/renderers/DefaultRayTracer.h"

#include <gtest/gtest.h>

#include <mutex>
#include <set>
#include <stdexcept>
#include <thread>

#include "../CountingAllocator.h"
#include "../TraceRecorder.h"
#include "RenderParts.h"
#include "zyn/ray/Ray.h"

namespace {

using namespace ZYN;

// Shows the place that the ray hit.
class PlaceShader : public PlainShader {
public:
    ShadedColor shade(const Ray& ray, const HitAttributes&, RenderContext& context) const override {
        if (mbThrows) throw std::runtime_error("texture");
        while (mbWaitsForStop && !context.mbAbort)
            std::this_thread::yield();
        return {ray.hitPoint(), {1, 1, 1, 0}};
    }
    bool mbThrows = false;
    bool mbWaitsForStop = false;
};

class StopAtOnce : public IProgressCallback {
public:
    bool progress(int, int) override { return false; }
    unsigned pollIntervalMs() override { return 0; }
};

TEST(DefaultRayTracer, FillsEveryFilmWithTheBackground) {
    for (const char* film :
         {"FilmBoxFilter1x1", "FilmBoxFilter1x1Inc", "FilmBoxFilter2x2", "FilmBoxFilter2Nx2N",
          "FilmMitchellFilter8x", "FilmMitchellFilterNxM"}) {
        RenderParts parts(35, 19);
        parts.mpRenderer->setFilm(Ref<IFilm>(ObjectFactory().create(film)));
        ASSERT_TRUE(parts.render());
        for (int y = 0; y < 19; ++y)
            for (int x = 0; x < 35; ++x) {
                const float4& pixel = parts.pixel(x, y);
                ASSERT_NEAR(pixel.x, 0.25f, 1e-4f) << film << " at " << x << ", " << y;
                ASSERT_NEAR(pixel.z, 0.75f, 1e-4f);
                ASSERT_NEAR(pixel.w, 1, 1e-4f);
            }
    }
}

TEST(DefaultRayTracer, PassesAddUpToTheImage) {
    RenderParts parts(40, 24);
    parts.mpScene->setRoot(Place(MakeSquare(), new PlaceShader));
    for (int pass = 0; pass < 64; ++pass)
        ASSERT_TRUE(parts.renderPass(pass));
    for (int y = 2; y < 22; ++y)
        for (int x = 2; x < 38; ++x) {
            ASSERT_NEAR(parts.pixel(x, y).x * 40, x + 0.25f, 0.5f);
            ASSERT_NEAR(parts.pixel(x, y).y * 24, y + 0.25f, 0.5f);
        }
}

TEST(DefaultRayTracer, ATileOfALargeImageShowsItsPart) {
    RenderParts parts(20, 20);
    parts.mpScene->setRoot(Place(MakeSquare(), new PlaceShader));
    parts.setBackground(0, 0, 0, 0);
    const Ref<IFilm> film(ObjectFactory().create("FilmBoxFilter1x1Inc"));
    parts.mpRenderer->setFilm(film);
    const IRect2D left = {40, 32, 8, 32};
    for (const IRect2D* region : {static_cast<const IRect2D*>(nullptr), &left}) {
        fillFramebufferRect(parts.mpFramebuffer.get(), {0, 0, 20, 20}, float4(-1.0f));
        ASSERT_TRUE(parts.mpRenderer->render(parts.mpScene, 4, 2, 16, 16, 40, 32, 100, 80, nullptr,
                                             nullptr, region));
        for (int y = 0; y < 20; ++y)
            for (int x = 0; x < 20; ++x) {
                const bool rendered = x >= 4 && x < (region ? 12 : 20) && y >= 2 && y < 18;
                const float4& pixel = parts.pixel(x, y);
                ASSERT_NEAR(pixel.x, rendered ? (x - 4 + 40.5f) / 100 : -1, 0.016f);
                ASSERT_NEAR(pixel.y, rendered ? (y - 2 + 32.5f) / 80 : -1, 0.02f);
            }
        EXPECT_EQ(parts.mpCamera->mSize.mnWidth, 100);
        EXPECT_EQ(parts.mpFramebuffer->getTilesAcross(), 7);
        EXPECT_GT(parts.mpFramebuffer->getTileStats(2 * 7 + 2)->mdEndTime, 0);
    }
}

TEST(DefaultRayTracer, RefusesWhatItCannotRender) {
    RenderParts parts(32, 32);
    const auto render = [&](const IRect2D& r, int frameWidth = 32) {
        return parts.mpRenderer->render(parts.mpScene, r.mnX, r.mnY, r.mnWidth, r.mnHeight, 0, 0,
                                        frameWidth, 32);
    };
    EXPECT_TRUE(render({0, 0, 32, 32}));
    for (const IRect2D& bad :
         {IRect2D{8, 0, 32, 32}, IRect2D{0, 0, 5, 0}, IRect2D{-1, 0, 8, 8}, IRect2D{0, 0, 8, 33},
          IRect2D{0, 0, -5, 8}, IRect2D{INT32_MAX, 0, 8, 8}})
        EXPECT_FALSE(render(bad)) << bad.mnX << ", " << bad.mnWidth;
    EXPECT_FALSE(render({0, 0, 8, 8}, 0));
    EXPECT_TRUE(render({9, 9, 0, 9})); // no width: the whole framebuffer

    // A tile above and left of the image has nothing to show, which is no error.
    EXPECT_TRUE(parts.mpRenderer->render(parts.mpScene, 0, 0, 16, 16, -32, -32, 64, 64));

    EXPECT_FALSE(parts.mpRenderer->render(nullptr, 0, 0, 0, 0, 0, 0, 0, 0));
    parts.mpScene->setCamera(nullptr);
    EXPECT_FALSE(parts.render());
    parts.mpScene->setCamera(parts.mpCamera);
    parts.mpRenderer->setFramebuffer(new Framebuffer); // without pixels
    EXPECT_FALSE(parts.render());
    parts.mpRenderer->setFramebuffer(nullptr);
    EXPECT_FALSE(parts.render());
    parts.mpRenderer->setFramebuffer(parts.mpFramebuffer);
    EXPECT_TRUE(parts.render());
    EXPECT_TRUE(parts.mpRenderer->getFilm());
    parts.mpRenderer->setFilm(nullptr);
    EXPECT_FALSE(parts.render());
    EXPECT_FALSE(parts.mpRenderer->getFilm());
}

TEST(DefaultRayTracer, AnExceptionInAShaderFailsTheRenderAlone) {
    RenderParts parts(200, 200);
    const Ref<PlaceShader> shader(new PlaceShader);
    parts.mpScene->setRoot(Place(MakeSquare(), shader));
    shader->mbThrows = true;
    EXPECT_FALSE(parts.render());
    shader->mbThrows = false;
    EXPECT_TRUE(parts.render());
    EXPECT_NEAR(parts.pixel(100, 50).x, 0.5f, 0.01f);
}

TEST(DefaultRayTracer, AStoppedRenderIsNoFailure) {
    RenderParts parts(512, 512);
    const Ref<PlaceShader> shader(new PlaceShader);
    parts.mpScene->setRoot(Place(MakeSquare(), shader));
    fillFramebufferRect(parts.mpFramebuffer.get(), {0, 0, 512, 512}, float4(-1.0f));
    shader->mbWaitsForStop = true;
    EXPECT_TRUE(parts.render(new StopAtOnce));
    EXPECT_EQ(parts.pixel(511, 511).x, -1);
    shader->mbWaitsForStop = false;
    EXPECT_TRUE(parts.render());
    EXPECT_GT(parts.pixel(511, 511).x, 0.9f);
}

TEST(DefaultRayTracer, WithoutMemoryTheRenderFails) {
    CountingAllocator allocator;
    for (int64_t refused = 0;; ++refused) {
        RenderParts parts(64, 64);
        parts.mpScene->setRoot(Place(MakeSquare(4), new PlaceShader));
        allocator.mnRefuseAfter = refused;
        const bool rendered = parts.render();
        const bool wasRefused = allocator.mnRefuseAfter < 0;
        allocator.mnRefuseAfter = -1;
        if (!wasRefused) {
            EXPECT_TRUE(rendered);
            EXPECT_GT(refused, 3);
            break;
        }
        EXPECT_FALSE(rendered) << refused;
        EXPECT_TRUE(parts.render()) << refused;
    }
}

TEST(DefaultRayTracer, EachEyeOfAnAnaglyphWritesItsColors) {
    RenderParts parts(20, 20);
    parts.setBackground(1, 1, 1, 0.5f);
    parts.mpCamera->setAnaglyph(true);
    ASSERT_TRUE(parts.renderPass(0));
    for (const int at : {0, 19}) {
        const float4& pixel = parts.pixel(at, at);
        EXPECT_NEAR(pixel.x, 0.5f, 1e-6f); // premultiplied
        EXPECT_NEAR(pixel.z, 0.5f, 1e-6f);
        EXPECT_NEAR(pixel.w, 0.75f, 1e-6f); // three quarters of both together
    }
}

// Its left eye sees the scene at y = 0.25, the right one at 0.75. Two views share the image unless
// it is an anaglyph.
class EyeCamera : public MapCamera {
public:
    explicit EyeCamera(bool anaglyph = false, int scheme = 0) {
        mnHorizontalViews = 2;
        mbAnaglyph = anaglyph;
        mnAnaglyphScheme = scheme;
    }
    void generatePacket(RayPacket4* packet, RenderContext& context, float offset) const override {
        MapCamera::generatePacket(packet, context, offset);
        packet->mOrigin[1] = float4(0.5f + 0.25f * offset);
    }
};

TEST(DefaultRayTracer, TheMergedAlphaOfAnAnaglyphLeavesBothEyesColors) {
    struct GreyShader : PlainShader {
        ShadedColor shade(const Ray& ray, const HitAttributes&, RenderContext&) const override {
            return {float4(ray.hitPoint().y), {1, 1, 1, 0}};
        }
    };
    RenderParts parts(8, 8);
    parts.mpScene->setRoot(Place(MakeSquare(), new GreyShader));
    for (const int scheme : {0, 1}) { // red and cyan, yellow and blue
        parts.mpScene->setCamera(new EyeCamera(true, scheme));
        ASSERT_TRUE(parts.renderPass(0));
        const float4& pixel = parts.pixel(4, 4);
        EXPECT_EQ(pixel.x, 0.25f);
        EXPECT_EQ(pixel.y, scheme == 1 ? 0.25f : 0.75f);
        EXPECT_EQ(pixel.z, 0.75f);
        EXPECT_EQ(pixel.w, 1);
    }
}

// Each column of pixels belongs to one view of a lenticular print.
TEST(DefaultRayTracer, InterleavedViewsTakeTurns) {
    RenderParts parts(37, 21);
    parts.mpScene->setRoot(Place(MakeSquare(), new PlaceShader));
    parts.setBackground(0, 0, 0, 0);
    parts.mpScene->setCamera(new EyeCamera);
    ASSERT_TRUE(parts.renderPass(0));
    for (int y = 0; y < 21; ++y)
        for (int x = 2; x < 35; ++x)
            ASSERT_EQ(parts.pixel(x, y).y, x % 2 == 0 ? 0.75f : 0.25f) << x << ", " << y;
}

TEST(DefaultRayTracer, FinishedTilesAreLeftAloneOrMarked) {
    RenderParts parts(20, 20);
    parts.mpRenderer->setParameter("adaptive tiling threshold", 100.0f); // one pass is enough
    ASSERT_TRUE(parts.renderPass(0));
    EXPECT_TRUE(parts.mpFramebuffer->hasActiveTiles());
    parts.setBackground(1, 1, 1, 1);
    ASSERT_TRUE(parts.renderPass(1));
    EXPECT_FALSE(parts.mpFramebuffer->hasActiveTiles());
    EXPECT_EQ(parts.pixel(5, 5).x, 0.25f);

    parts.mpRenderer->setParameter("show adaptive tiling", true);
    ASSERT_TRUE(parts.renderPass(2));
    EXPECT_EQ(parts.pixel(5, 5).x, 1);
    EXPECT_EQ(parts.pixel(16, 19).x, 0.5f); // the outline of a tile of 4 x 4 pixels

    ASSERT_TRUE(parts.renderPass(0)); // a new sequence
    EXPECT_EQ(parts.pixel(5, 5).y, 1);
}

TEST(DefaultRayTracer, UsesAsManyThreadsAsItIsAllowed) {
    struct ThreadShader : PlainShader {
        ShadedColor shade(const Ray&, const HitAttributes&, RenderContext& context) const override {
            const std::lock_guard lock(mMutex);
            mContexts.insert(&context);
            return {};
        }
        mutable std::mutex mMutex;
        mutable std::set<RenderContext*> mContexts;
    };
    RenderParts parts(64, 64);
    for (const int threads : {1, 0, -5, 1000}) {
        const Ref<ThreadShader> shader(new ThreadShader);
        parts.mpScene->setRoot(Place(MakeSquare(), shader));
        parts.mpRenderer->setParameter("max number of threads", threads);
        EXPECT_TRUE(parts.render());
        EXPECT_GE(shader->mContexts.size(), 1u);
        EXPECT_LE(shader->mContexts.size(), std::max(threads, 1));
    }
}

TEST(DefaultRayTracer, TellsTheLogWhatItDoes) {
    const TraceRecorder recorder;
    RenderParts parts(33, 17);
    EXPECT_TRUE(parts.render());
    const std::string& log = recorder.text();
    EXPECT_NE(log.find("\tZYNLOG: Tiles to process 6\n"), std::string::npos);
    EXPECT_NE(log.find("\tZYNLOG: Total tiles in frame: 3 x 2, "), std::string::npos);
    EXPECT_NE(log.find("\tZYNLOG: Threads are done\n"), std::string::npos);
}

} // namespace
