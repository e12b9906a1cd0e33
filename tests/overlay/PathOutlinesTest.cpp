/*
 * Counts the blocks that the memory hooks hand out and take back while a path overlay is built by
 * hand and released. The array of paths and the points of two paths make three blocks, and
 * QelReleasePaths must free each of them. It must also clear the overlay's fields, so that a
 * second call finds nothing to free.
 */
#include "overlay/widgets/meshes/QelPathOutlines.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "base/QelMemory.h"
#include "records/controls/QelPathOverlay.h"

namespace {

int gBlocks = 0;

TEST(PathOutlines, GiveAllTheirMemoryBack) {
    QelMemorySetHooks(
        [](uint64_t size) {
            ++gBlocks;
            return std::malloc(size);
        },
        [](void* block) {
            // Null takes nothing off, as no allocation was counted for it.
            gBlocks -= block != nullptr;
            std::free(block);
        });
    constexpr size_t kPaths = 3;
    auto* paths =
        static_cast<QelOutlinePath*>(QelMemoryAlloc(kPaths * sizeof(QelOutlinePath), true));
    for (size_t i = 0; i < kPaths; ++i) {
        paths[i] = {};
        if (i == 1) continue; // a path without points
        paths[i].pointCount = 5;
        paths[i].points =
            static_cast<const QelVector3*>(QelMemoryAlloc(5 * sizeof(QelVector3), true));
    }
    QelPathOverlay object = {};
    object.paths = paths;
    object.pathCount = kPaths;
    object.pathBytes = kPaths * sizeof(QelOutlinePath);
    QelReleasePaths(&object);
    EXPECT_EQ(gBlocks, 0);
    EXPECT_FALSE(object.paths);
    EXPECT_EQ(object.pathCount, 0u);
    QelReleasePaths(&object); // nothing is left
    EXPECT_EQ(gBlocks, 0);
    QelMemorySetHooks(nullptr, nullptr);
}

} // namespace
