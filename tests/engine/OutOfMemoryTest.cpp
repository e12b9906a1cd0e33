// Memory that ends amid a frame must not spoil the frames after it.
#include <atomic>
#include <cstdlib>
#include <new>

#include "tests/engine/EngineStage.h"

extern "C" char __executable_start, etext; // the linker's

namespace {

thread_local int gAllocationsLeft = -1; // without a limit
thread_local bool gHasEnded = false;

// The driver for OpenGL allocates here, too, and doesn't get over it.
void* Allocate(std::size_t size, const void* caller) {
    const bool isOurs = caller >= &__executable_start && caller <= &etext;
    if (isOurs && gAllocationsLeft == 0) {
        gHasEnded = true;
        return nullptr;
    }
    if (isOurs && gAllocationsLeft > 0) --gAllocationsLeft;
    return std::malloc(size ? size : 1);
}

} // namespace

// These replace the standard library's in this test program. Inlined, they would look to the
// compiler like malloc() beside delete.
[[gnu::noinline]] void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    return Allocate(size, __builtin_return_address(0));
}
[[gnu::noinline]] void* operator new(std::size_t size) {
    if (void* block = Allocate(size, __builtin_return_address(0))) return block;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* block) noexcept { std::free(block); }
[[gnu::noinline]] void operator delete(void* block, std::size_t) noexcept { std::free(block); }

namespace {

// A ball in the shadow of another.
class ShadowStage : public EngineStage {
public:
    ShadowStage() {
        AddBall({0.9f, 1.5f, 2.4f}, 0.4f, 0);
        Measure();
        DrawWithGL();
    }

    // Returns whether the memory was enough.
    bool RenderWith(int allocations) {
        gHasEnded = false;
        gAllocationsLeft = allocations;
        const QelErrorCode error = Render();
        gAllocationsLeft = -1;
        EXPECT_EQ(error, gHasEnded ? QEL_ERROR_MEMORY : QEL_ERROR_NONE) << allocations;
        return !gHasEnded;
    }
};

} // namespace

TEST(OutOfMemory, LeavesTheNextFrameAsItWas) {
    ShadowStage stage;
    ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
    ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
    const std::vector<uint8_t> picture = stage.pixels;
    for (int allocations = 0; !stage.RenderWith(allocations); ++allocations) {
        EXPECT_TRUE(stage.IsEmpty()) << allocations;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE) << allocations;
        ASSERT_EQ(stage.pixels, picture) << allocations;
    }
}

TEST(OutOfMemory, LeavesNoHalfMadeLists) {
    ShadowStage stage;
    stage.displayList.materials.begin()[0]->transparency = 0.6f;
    stage.Settings().render_edges = 1;
    QelDLNode& ball = *stage.displayList.rootNode->firstChild;
    const auto change = [&] { ball.timestamp += 1; };
    ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
    const std::vector<uint8_t> picture = stage.pixels;
    change();
    for (int allocations = 0; !stage.RenderWith(allocations); allocations += 2) {
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE) << allocations;
        ASSERT_EQ(stage.pixels, picture) << allocations;
        change();
    }
}

TEST(OutOfMemory, LetsOpenGLStartWithTheNextFrame) {
    ShadowStage stage;
    ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
    const std::vector<uint8_t> picture = stage.pixels;
    for (const int allocations : {0, 10, 20, 100}) {
        stage.engine->ReleaseGPUResources();
        EXPECT_FALSE(stage.RenderWith(allocations));
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        ASSERT_EQ(stage.pixels, picture) << allocations;
    }
}

// One block after the other is refused, and there is memory again for those that follow.
TEST(OutOfMemory, OfTheHostLeavesAnErrorOrTheWholePicture) {
    static std::atomic<int> left;
    static constexpr auto allocate = [](uint64_t size) -> void* {
        return left-- == 0 ? nullptr : std::malloc(size);
    };
    const auto render = [](bool traced, int blocks, QelErrorCode* error) {
        EngineStage stage;
        stage.AddMaterial({1, 1, 1}).emissive = {1, 1, 1};
        stage.AddBall({-1.2f, 1, 0.5f}, 0.3f, 1); // a lamp
        stage.Settings().render_shadows = 1;
        if (!traced) stage.DrawWithGL();
        left = blocks;
        QelMemorySetHooks(allocate, std::free);
        *error = stage.Render();
        stage.engine.reset();
        QelMemorySetHooks(nullptr, nullptr);
        return stage.pixels;
    };
    for (const bool traced : {false, true}) {
        QelErrorCode error;
        const std::vector<uint8_t> whole = render(traced, -1, &error);
        for (int blocks = 0; left < 0; ++blocks) {
            const std::vector<uint8_t> picture = render(traced, blocks, &error);
            if (error) {
                EXPECT_EQ(error, QEL_ERROR_MEMORY) << blocks;
                EXPECT_EQ(picture, std::vector<uint8_t>(picture.size())) << blocks;
                continue;
            }
            constexpr int kNoise = 4; // on average
            int64_t difference = 0;
            for (size_t i = 0; i < whole.size(); ++i)
                difference += std::abs(whole[i] - picture[i]);
            EXPECT_LT(difference, int64_t(whole.size()) * kNoise) << blocks;
        }
    }
}
