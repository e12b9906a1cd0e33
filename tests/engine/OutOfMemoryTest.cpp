// Memory that ends amid a frame must not spoil the frames after it.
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
        QelSceneComputeBoundingBox(scene);
        RenderState().initialBoundingBox = scene->globalBoundingBox;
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
