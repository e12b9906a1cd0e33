/*
 * Renders small images with the whole renderer and reads the result from the framebuffer.
 * RenderParts brings scene, camera, film, framebuffer and renderer together, and a test swaps the
 * part it is about. Several shaders turn the hit or the sample into something that can be checked,
 * such as a color that tells where the ray landed. Many tests render more than once with the same
 * parts, because what one render leaves behind, be it an error, a stop or finished tiles, must
 * affect the next in the intended way.
 */
#include "zyn/renderers/DefaultRayTracer.h"

#include <gtest/gtest.h>

#include <array>
#include <cstring>
#include <mutex>
#include <set>
#include <stdexcept>
#include <thread>
#include <vector>

#include "../CountingAllocator.h"
#include "../ExpectNear.h"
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
        // Holds the render until it is stopped. Without a callback that stops it this would not
        // end, so the flag goes together with StopAtOnce.
        while (mbWaitsForStop && !context.mbAbort)
            std::this_thread::yield();
        return {ray.hitPoint(), {1, 1, 1, 0}};
    }
    // The render threads read both flags without a lock, so the tests change them between renders.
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
        // With tiles of 16 pixels this size leaves a strip of 3 at two sides. Filters that reach
        // beyond a pixel still have to keep their weights at a sum of one there.
        RenderParts parts(35, 19);
        parts.mpRenderer->setFilm(Ref<IFilm>(ObjectFactory().create(film)));
        ASSERT_EQ(parts.render(), RenderResult::Done);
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
        ASSERT_EQ(parts.renderPass(pass), RenderResult::Done);
    // The square maps the image to 0 to 1, so pixel x shows (x + 0.5) / 40 once the passes are
    // averaged. Two pixels at the border are left out.
    for (int y = 2; y < 22; ++y)
        for (int x = 2; x < 38; ++x) {
            ASSERT_NEAR(parts.pixel(x, y).x * 40, x + 0.5f, 0.1f);
            ASSERT_NEAR(parts.pixel(x, y).y * 24, y + 0.5f, 0.1f);
        }
}

TEST(DefaultRayTracer, ATileOfALargeImageShowsItsPart) {
    RenderParts parts(20, 20);
    parts.mpScene->setRoot(Place(MakeSquare(), new PlaceShader));
    parts.setBackground(0, 0, 0, 0);
    const Ref<IFilm> film(ObjectFactory().create("FilmBoxFilter1x1Inc"));
    parts.mpRenderer->setFilm(film);
    // Given in pixels of the large image. It covers the left 8 columns of the tile and is higher
    // than the tile, so its height has to be clipped to 16.
    const IRect2D left = {40, 32, 8, 32};
    for (const IRect2D* region : {static_cast<const IRect2D*>(nullptr), &left}) {
        fillFramebufferRect(parts.mpFramebuffer.get(), {0, 0, 20, 20}, float4(-1.0f));
        // Puts the part that begins at (40, 32) of a 100 x 80 image at (4, 2) in the framebuffer.
        // Pixel (4, 2) thus shows 40.5 / 100 and 32.5 / 80, and what lies around the part keeps
        // its -1.
        ASSERT_EQ(parts.mpRenderer->render(parts.mpScene, 4, 2, 16, 16, 40, 32, 100, 80, nullptr,
                                           nullptr, region),
                  RenderResult::Done);
        for (int y = 0; y < 20; ++y)
            for (int x = 0; x < 20; ++x) {
                const bool rendered = x >= 4 && x < (region ? 12 : 20) && y >= 2 && y < 18;
                const float4& pixel = parts.pixel(x, y);
                ASSERT_NEAR(pixel.x, rendered ? (x - 4 + 40.5f) / 100 : -1, 0.016f);
                ASSERT_NEAR(pixel.y, rendered ? (y - 2 + 32.5f) / 80 : -1, 0.02f);
            }
        EXPECT_EQ(parts.mpCamera->mSize.mnWidth, 100);
        EXPECT_EQ(parts.mpFramebuffer->getTilesAcross(), 7);
        // Tiles are counted over the large image: 100 pixels need 7 across, and (40, 32) falls
        // into column 2 of row 2.
        EXPECT_GT(parts.mpFramebuffer->getTileStats(2 * 7 + 2)->mdEndTime, 0);
    }
}

TEST(DefaultRayTracer, RefusesWhatItCannotRender) {
    RenderParts parts(32, 32);
    const auto render = [&](const IRect2D& r, int frameWidth = 32) {
        return parts.mpRenderer->render(parts.mpScene, r.mnX, r.mnY, r.mnWidth, r.mnHeight, 0, 0,
                                        frameWidth, 32);
    };
    EXPECT_EQ(render({0, 0, 32, 32}), RenderResult::Done);
    // Too far right, without height, left of the framebuffer, too high, of negative width, and
    // with an x to which adding the width would overflow.
    for (const IRect2D& bad :
         {IRect2D{8, 0, 32, 32}, IRect2D{0, 0, 5, 0}, IRect2D{-1, 0, 8, 8}, IRect2D{0, 0, 8, 33},
          IRect2D{0, 0, -5, 8}, IRect2D{INT32_MAX, 0, 8, 8}})
        EXPECT_EQ(render(bad), RenderResult::Refused) << bad.mnX << ", " << bad.mnWidth;
    EXPECT_EQ(render({0, 0, 8, 8}, 0), RenderResult::Refused);
    EXPECT_EQ(render({9, 9, 0, 9}), RenderResult::Done); // no width: the whole framebuffer

    // A tile above and left of the image has nothing to show, which is no error.
    EXPECT_EQ(parts.mpRenderer->render(parts.mpScene, 0, 0, 16, 16, -32, -32, 64, 64),
              RenderResult::Done);

    EXPECT_EQ(parts.mpRenderer->render(nullptr, 0, 0, 0, 0, 0, 0, 0, 0), RenderResult::Refused);
    // From here on one part at a time is taken away and put back before the next, so that each
    // refusal has a single cause.
    parts.mpScene->setCamera(nullptr);
    EXPECT_EQ(parts.render(), RenderResult::Refused);
    parts.mpScene->setCamera(parts.mpCamera);
    parts.mpRenderer->setFramebuffer(new Framebuffer); // without pixels
    EXPECT_EQ(parts.render(), RenderResult::Refused);
    parts.mpRenderer->setFramebuffer(nullptr);
    EXPECT_EQ(parts.render(), RenderResult::Refused);
    parts.mpRenderer->setFramebuffer(parts.mpFramebuffer);
    EXPECT_EQ(parts.render(), RenderResult::Done);
    EXPECT_TRUE(parts.mpRenderer->getFilm());
    parts.mpRenderer->setFilm(nullptr);
    EXPECT_EQ(parts.render(), RenderResult::Refused);
    EXPECT_FALSE(parts.mpRenderer->getFilm());
}

TEST(DefaultRayTracer, AnExceptionInAShaderFailsTheRenderAlone) {
    RenderParts parts(200, 200);
    const Ref<PlaceShader> shader(new PlaceShader);
    parts.mpScene->setRoot(Place(MakeSquare(), shader));
    // The exception arises while the renderer shades, and it has to come back as a result. The
    // render after it shows that nothing stays locked or marked as failed.
    shader->mbThrows = true;
    EXPECT_EQ(parts.render(), RenderResult::Failed);
    shader->mbThrows = false;
    EXPECT_EQ(parts.render(), RenderResult::Done);
    EXPECT_NEAR(parts.pixel(100, 50).x, 0.5f, 0.01f);
}

TEST(DefaultRayTracer, AStoppedRenderLeavesWhatItDidNotFinish) {
    RenderParts parts(512, 512);
    const Ref<PlaceShader> shader(new PlaceShader);
    parts.mpScene->setRoot(Place(MakeSquare(), shader));
    fillFramebufferRect(parts.mpFramebuffer.get(), {0, 0, 512, 512}, float4(-1.0f));
    // Rays that hit wait for the stop, so the last tile cannot be finished before it. Its pixel
    // has to keep the -1, as a half-done tile is not written.
    shader->mbWaitsForStop = true;
    EXPECT_EQ(parts.render(new StopAtOnce), RenderResult::Cancelled);
    EXPECT_EQ(parts.pixel(511, 511).x, -1);
    shader->mbWaitsForStop = false;
    EXPECT_EQ(parts.render(), RenderResult::Done);
    EXPECT_GT(parts.pixel(511, 511).x, 0.9f);
}

TEST(DefaultRayTracer, AStoppedPassLeavesTheOnesBefore) {
    RenderParts parts(512, 512);
    const Ref<PlaceShader> shader(new PlaceShader);
    parts.mpScene->setRoot(Place(MakeSquare(), shader));
    ASSERT_EQ(parts.renderPass(0), RenderResult::Done);
    const auto* const pixels = static_cast<const float4*>(parts.mpFramebuffer->getPixels());
    const std::vector<float4> before(pixels, pixels + 512 * 512);
    shader->mbWaitsForStop = true;
    // Sets up the second pass by hand, so that render can be given the callback.
    parts.mpFilm->setBlendIteration(1);
    EXPECT_EQ(parts.render(new StopAtOnce), RenderResult::Cancelled);
    // Compared byte by byte: a pass that was stopped may not have blended even one tile into the
    // image.
    EXPECT_EQ(std::memcmp(before.data(), pixels, before.size() * sizeof(float4)), 0);
}

TEST(DefaultRayTracer, RefusesASecondRenderWhileOneRuns) {
    struct Greedy : IProgressCallback {
        explicit Greedy(RenderParts* parts) : mpParts(parts) {}
        bool progress(int, int) override {
            // Runs in the middle of a render and tries three more: with the busy renderer, with
            // another one, and with that from a thread of its own. As the three are refused, the
            // rule holds for the process and not just for one renderer.
            RenderParts other(16, 16);
            mResults.insert(mpParts->render());
            mResults.insert(other.render());
            std::thread([&] { mResults.insert(other.render()); }).join();
            return true;
        }
        unsigned pollIntervalMs() override { return 1; }
        RenderParts* mpParts;
        // Keeps distinct results, however often progress is called. If it were not called, the set
        // would be empty and the comparison would fail.
        std::set<RenderResult> mResults;
    };
    RenderParts parts(64, 64);
    const Ref<Greedy> greedy(new Greedy(&parts));
    EXPECT_EQ(parts.render(greedy), RenderResult::Done);
    EXPECT_EQ(greedy->mResults, std::set{RenderResult::Refused});
    EXPECT_EQ(parts.render(), RenderResult::Done);
}

TEST(DefaultRayTracer, ASingleRenderAfterAProgressiveOneIsNew) {
    RenderParts parts(20, 20);
    parts.mpRenderer->setParameter("adaptive tiling threshold", 100.0f); // one pass is enough
    for (int pass = 0; pass < 3; ++pass)
        ASSERT_EQ(parts.renderPass(pass), RenderResult::Done);
    // The tiles count as finished by now. With blending off they still have to be drawn anew, or
    // the old 0.25 would remain.
    parts.setBackground(1, 1, 1, 1);
    parts.mpFilm->setBlending(false);
    EXPECT_EQ(parts.render(), RenderResult::Done);
    EXPECT_EQ(parts.pixel(5, 5).x, 1);
}

// Soft shadows, blur and whatever else is drawn by lot need another sample for each ray.
TEST(DefaultRayTracer, NoTwoRaysAreTheSameSample) {
    struct SampleShader : PlainShader {
        ShadedColor shade(const Ray& ray, const HitAttributes&, RenderContext&) const override {
            // Several threads shade at once, and shade is const, hence the lock and the mutable
            // members.
            const std::lock_guard lock(mMutex);
            ++mnRays;
            mSamples.insert({ray.mnPixelX, ray.mnPixelY, ray.mnLane, ray.mnPass});
            return {};
        }
        mutable std::mutex mMutex;
        mutable std::set<std::array<uint32_t, 4>> mSamples;
        mutable size_t mnRays = 0;
    };
    for (const char* film : {"FilmBoxFilter1x1", "FilmBoxFilter1x1Inc", "FilmBoxFilter2x2",
                             "FilmBoxFilter2Nx2N", "FilmMitchellFilter8x"}) {
        RenderParts parts(16, 16);
        const Ref<SampleShader> shader(new SampleShader);
        parts.mpScene->setRoot(Place(MakeSquare(), shader));
        parts.mpRenderer->setFilm(Ref<IFilm>(ObjectFactory().create(film)));
        ASSERT_EQ(parts.render(), RenderResult::Done);
        EXPECT_GE(shader->mnRays, 200u);
        // The set drops repeated samples, so it is as large as the number of rays only if no two
        // were the same.
        EXPECT_EQ(shader->mSamples.size(), shader->mnRays) << film;
    }
}

TEST(DefaultRayTracer, WithoutMemoryTheRenderFails) {
    CountingAllocator allocator;
    for (int64_t refused = 0;; ++refused) {
        // Built before the allocator is armed, so the refusal strikes within render. New parts for
        // each round keep memory from an earlier round from hiding an allocation.
        RenderParts parts(64, 64);
        parts.mpScene->setRoot(Place(MakeSquare(4), new PlaceShader));
        allocator.mnRefuseAfter = refused;
        const RenderResult result = parts.render();
        // The counter falls below zero once a request was refused. A round that ends without this
        // had enough allocations granted for the whole render, and so the loop is over.
        const bool wasRefused = allocator.mnRefuseAfter < 0;
        allocator.mnRefuseAfter = -1;
        if (!wasRefused) {
            EXPECT_EQ(result, RenderResult::Done);
            EXPECT_GT(refused, 3);
            break;
        }
        EXPECT_EQ(result, RenderResult::NoMemory) << refused;
        // The same parts have to work again after the failure.
        EXPECT_EQ(parts.render(), RenderResult::Done) << refused;
    }
}

TEST(DefaultRayTracer, EachEyeOfAnAnaglyphWritesItsColors) {
    RenderParts parts(20, 20);
    parts.setBackground(1, 1, 1, 0.5f);
    parts.mpCamera->setAnaglyph(true);
    ASSERT_EQ(parts.renderPass(0), RenderResult::Done);
    for (const int at : {0, 19}) {
        const float4& pixel = parts.pixel(at, at);
        EXPECT_NEAR(pixel.x, 0.5f, 1e-6f); // premultiplied
        EXPECT_NEAR(pixel.z, 0.5f, 1e-6f);
        EXPECT_NEAR(pixel.w, 0.5f, 1e-6f); // both eyes see the same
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
        // The base fills the packet first, for it would overwrite the origin set below. An offset
        // of -1 gives y = 0.25 and 1 gives 0.75, in all four lanes.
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
        ASSERT_EQ(parts.renderPass(0), RenderResult::Done);
        const float4& pixel = parts.pixel(4, 4);
        // Grey is the y of the eye, 0.25 for the left and 0.75 for the right. Red comes from the
        // left eye and blue from the right in both schemes; green changes sides, as yellow needs
        // it on the left.
        EXPECT_EQ(pixel.x, 0.25f);
        EXPECT_EQ(pixel.y, scheme == 1 ? 0.25f : 0.75f);
        EXPECT_EQ(pixel.z, 0.75f);
        EXPECT_EQ(pixel.w, 1);
    }
}

// The left eye alone sees something.
TEST(DefaultRayTracer, BothEyesOfAnAnaglyphCountForItsAlpha) {
    struct LeftShader : PlainShader {
        ShadedColor shade(const Ray& ray, const HitAttributes&, RenderContext&) const override {
            // The comparison becomes 1 for the left eye at 0.25 and 0 for the right one at 0.75.
            const float alpha = ray.hitPoint().y < 0.5f;
            return {float4(alpha), {alpha, alpha, alpha, 0}};
        }
    };
    for (const char* film : {"FilmBoxFilter1x1", "FilmBoxFilter1x1Inc"}) {
        RenderParts parts(8, 8);
        parts.mpScene->setRoot(Place(MakeSquare(), new LeftShader));
        parts.mpScene->setCamera(new EyeCamera(true));
        parts.mpRenderer->setFilm(Ref<IFilm>(ObjectFactory().create(film)));
        ASSERT_EQ(parts.render(), RenderResult::Done);
        ExpectNear(parts.pixel(4, 4), {1, 0, 0, 0.75f}, 1e-6f, film);
    }
}

// Each column of pixels belongs to one view of a lenticular print.
TEST(DefaultRayTracer, InterleavedViewsTakeTurns) {
    RenderParts parts(37, 21);
    parts.mpScene->setRoot(Place(MakeSquare(), new PlaceShader));
    parts.setBackground(0, 0, 0, 0);
    parts.mpScene->setCamera(new EyeCamera);
    ASSERT_EQ(parts.renderPass(0), RenderResult::Done);
    // Even columns show the right eye and odd ones the left. The values are exact, so no view may
    // bleed into its neighbours.
    for (int y = 0; y < 21; ++y)
        for (int x = 2; x < 35; ++x)
            ASSERT_EQ(parts.pixel(x, y).y, x % 2 == 0 ? 0.75f : 0.25f) << x << ", " << y;
}

TEST(DefaultRayTracer, FinishedTilesAreLeftAloneOrMarked) {
    RenderParts parts(20, 20);
    parts.mpRenderer->setParameter("adaptive tiling threshold", 100.0f); // one pass is enough
    ASSERT_EQ(parts.renderPass(0), RenderResult::Done);
    EXPECT_TRUE(parts.mpFramebuffer->hasActiveTiles());
    parts.setBackground(1, 1, 1, 1);
    // The tiles are found to be finished in this pass and are not drawn, so the old background
    // stays although a white one is set.
    ASSERT_EQ(parts.renderPass(1), RenderResult::Done);
    EXPECT_FALSE(parts.mpFramebuffer->hasActiveTiles());
    EXPECT_EQ(parts.pixel(5, 5).x, 0.25f);

    parts.mpRenderer->setParameter("show adaptive tiling", true);
    ASSERT_EQ(parts.renderPass(2), RenderResult::Done);
    EXPECT_EQ(parts.pixel(5, 5).x, 1);
    EXPECT_EQ(parts.pixel(16, 19).x, 0.5f); // the outline of a tile of 4 x 4 pixels

    ASSERT_EQ(parts.renderPass(0), RenderResult::Done); // a new sequence
    // Red was 1 already from the marking, so green is what tells that the white background has
    // been drawn.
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
    // Each thread has a context of its own, so their addresses count the threads. Limits of 0 and
    // -5 still have to give one thread. With 1000 the number depends on the machine, and one
    // thread may happen to do all the work.
    for (const int threads : {1, 0, -5, 1000}) {
        const Ref<ThreadShader> shader(new ThreadShader);
        parts.mpScene->setRoot(Place(MakeSquare(), shader));
        parts.mpRenderer->setParameter("max number of threads", threads);
        EXPECT_EQ(parts.render(), RenderResult::Done);
        EXPECT_GE(shader->mContexts.size(), 1u);
        EXPECT_LE(shader->mContexts.size(), std::max(threads, 1));
    }
}

TEST(DefaultRayTracer, TellsTheLogWhatItDoes) {
    const TraceRecorder recorder;
    RenderParts parts(33, 17);
    EXPECT_EQ(parts.render(), RenderResult::Done);
    const std::string& log = recorder.text();
    // Tiles are 16 pixels wide and high, so 33 x 17 needs 3 x 2 of them, the last ones a single
    // pixel wide or high.
    EXPECT_NE(log.find("\tZYNLOG: Tiles to process 6\n"), std::string::npos);
    EXPECT_NE(log.find("\tZYNLOG: Total tiles in frame: 3 x 2, "), std::string::npos);
    EXPECT_NE(log.find("\tZYNLOG: Threads are done\n"), std::string::npos);
}

} // namespace
