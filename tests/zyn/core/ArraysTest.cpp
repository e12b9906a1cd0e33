/*
 * Tests the library's arrays and its chunk allocator for growth, ownership, alignment and failing
 * memory. A CountingAllocator becomes the global allocator when it is made; mnRefuseAfter lets a
 * coming allocation fail, and mBlocks holds what hasn't been given back. It is declared before the
 * arrays, so that it outlives them.
 */
#include <gtest/gtest.h>

#include <numeric>
#include <vector>

#include "../CountingAllocator.h"
#include "../TraceRecorder.h"
#include "zyn/core/memory/Array1D.h"
#include "zyn/core/memory/Array2D.h"
#include "zyn/core/memory/ChunkAllocator.h"
#include "zyn/core/memory/GrowableArray.h"
#include "zyn/core/objects/Ref.h"
#include "zyn/math/Vector.h"

namespace {

using namespace ZYN;

template <class T>
std::vector<T> Contents(const GrowableArray<T>& array) {
    return {array.begin(), array.end()};
}

TEST(GrowableArray, DoublesAndHalves) {
    GrowableArray<int> array;
    for (int size = 1; size <= 17; ++size) {
        EXPECT_TRUE(array.push(size));
        // Capacity doubles when a push finds the array full: the 9th element brings 16 and the
        // 17th 32.
        EXPECT_EQ(array.getCapacity(), size <= 8 ? 8 : size <= 16 ? 16 : 32) << size;
    }
    // Going from 17 to 16 elements keeps the 32 places, and they are halved at 15. The gap keeps
    // pushes and pops around a limit from moving the array each time.
    array.pop();
    EXPECT_EQ(array.getCapacity(), 32);
    array.pop();
    EXPECT_EQ(array.getCapacity(), 16);
    while (!array.isEmpty())
        array.pop();
    EXPECT_EQ(array.getCapacity(), 16) << "small arrays don't shrink";
}

TEST(GrowableArray, TheLastElementTakesARemovedOnesPlace) {
    struct Counted : RefCountedObject {};
    const Ref<Counted> a(new Counted), b(new Counted), c(new Counted);
    {
        GrowableArray<Ref<Counted>> array;
        for (const Ref<Counted>& object : {a, b, c})
            array.push(object);
        array.removeAt(0);
        EXPECT_EQ(Contents(array), (std::vector{c, b}));
        EXPECT_EQ(a->getRefCount(), 1u);
        // One reference is the local one and one is in the array, so moving the last element left
        // none behind in its old place.
        EXPECT_EQ(c->getRefCount(), 2u);
        EXPECT_EQ(array.find(b), 1);
        EXPECT_EQ(array.find(a), -1);
        array.setSize(5);
        EXPECT_FALSE(array[4]);
        array.removeAt(4);
        // Cuts the array down to its first element, which releases b.
        array.setCapacity(1, true);
        EXPECT_EQ(b->getRefCount(), 1u);
    }
    EXPECT_EQ(c->getRefCount(), 1u);
}

TEST(GrowableArray, KeepsItsContentsWithoutMemory) {
    CountingAllocator allocator;
    GrowableArray<int> array;
    array.setSize(8);
    std::iota(array.begin(), array.end(), 0);
    const std::vector<int> before = Contents(array);

    // The array is full at 8, so each of the next calls needs memory. A refusal holds for one
    // allocation, hence it is set again each time, and the later push succeeds.
    allocator.mnRefuseAfter = 0;
    EXPECT_FALSE(array.push(8));
    allocator.mnRefuseAfter = 0;
    EXPECT_FALSE(array.setSize(9));
    allocator.mnRefuseAfter = 0;
    EXPECT_FALSE(array.setCapacity(100, false));
    EXPECT_EQ(Contents(array), before);

    EXPECT_TRUE(array.push(array[3])) << "an element of the array that is about to move";
    EXPECT_EQ(array[8], 3);
    array.clear();
    // Hands the block back while the array still lives.
    EXPECT_TRUE(array.setCapacity(0, true));
    EXPECT_TRUE(allocator.mBlocks.empty());
}

TEST(Arrays, ReportIndicesOutside) {
    GrowableArray<int> growable;
    growable.setSize(3);
    Array1D<int> fixed(3);
    {
        const TraceRecorder trace;
        // The place behind the last element is allowed as an end, and the one after it is
        // reported.
        EXPECT_EQ(growable.index(3), growable.end());
        EXPECT_EQ(&fixed[2], fixed.end() - 1);
        EXPECT_EQ(trace.text(), "");
        growable.index(4);
        EXPECT_NE(trace.text().find("[ nX >= 0 && nX <= mnSize ]"), std::string::npos);
    }
    const TraceRecorder trace;
    growable.clear();
    growable.pop();
    growable.removeAt(0);
    EXPECT_EQ(growable.getSize(), 0);
    EXPECT_NE(trace.text().find("[ mnSize != 0 ]"), std::string::npos);
}

TEST(Array1D, IsEmptyWithoutMemory) {
    CountingAllocator allocator(8);
    {
        Array1D<int64_t> array(2, 64);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(array.begin()) % 64, 0u);
        array[0] = 5;
        array[1] = 7;
        EXPECT_TRUE(array.resize(100, true));
        EXPECT_EQ(array[1], 7);
        allocator.mnRefuseAfter = 0;
        // Unlike a GrowableArray, this one ends up empty when a resize fails.
        EXPECT_FALSE(array.resize(200, true));
        EXPECT_EQ(array.getSize(), 0);
    }
    EXPECT_TRUE(allocator.mBlocks.empty());
}

// Refuses every block, and remembers how large it was to be.
class FullMemory final : public IAllocator {
public:
    // Installs itself and remembers the earlier allocator in one step, for the destructor to put
    // back.
    FullMemory() : mpPrevious(gAllocator.exchange(this)) {}
    ~FullMemory() { gAllocator = mpPrevious; }

    void* allocate(uint64_t size) override {
        mnAsked = size;
        return nullptr;
    }
    void deallocate(void*) override {}

    uint64_t mnAsked = 0;

private:
    IAllocator* const mpPrevious;
};

TEST(Array2D, AsksForAllOfALargePlane) {
    FullMemory memory;
    // 16384 * 16384 * 16 bytes are exactly 2^32, which a 32-bit size would turn into 0.
    Array2D<float4> plane(16384, 16384);
    EXPECT_GE(memory.mnAsked, uint64_t(1) << 32);
    EXPECT_EQ(plane.getPixels(), nullptr);
    EXPECT_EQ(plane.getWidth(), 0u);
    // Must write nothing, since the plane has no pixels.
    plane.fill(float4(1.0f));

    memory.mnAsked = 0;
    // About 2^68 bytes don't fit into 64 bits, so the call fails before the allocator is asked.
    EXPECT_FALSE(plane.setDimensions(UINT32_MAX, UINT32_MAX));
    EXPECT_EQ(memory.mnAsked, 0u) << "more bytes than can be counted";
}

TEST(Array2D, LeavesTheCallersPixelsAlone) {
    CountingAllocator allocator(8);
    // The seventh float shows a write past the 3 x 2 plane, and gives the shifted plane below its
    // room. Pixel (2, 1) is float 1 * 3 + 2 = 5.
    alignas(16) float pixels[7] = {};
    {
        Array2D<float> plane(3, 2);
        EXPECT_EQ(allocator.mBlocks.size(), 1u);
        EXPECT_TRUE(plane.setDimensions(3, 2, pixels));
        EXPECT_TRUE(allocator.mBlocks.empty());
        plane.fill(1);
        plane.at(2, 1) = 5;

        const TraceRecorder trace;
        // One float further is no longer aligned to 16 bytes, which is reported but not refused.
        EXPECT_TRUE(plane.setDimensions(3, 2, pixels + 1)) << "used all the same";
        EXPECT_NE(trace.text().find("nAlignment"), std::string::npos);
    }
    EXPECT_EQ(std::vector(pixels, pixels + 7), (std::vector<float>{1, 1, 1, 1, 1, 5, 0}));
    EXPECT_EQ(allocator.mnForeignBlocks, 0);
}

TEST(ChunkAllocator, LargeRunsGetChunksOfTheirSize) {
    struct alignas(16) Node {
        char bytes[32];
    };
    CountingAllocator memory(8);
    ChunkAllocator<Node> nodes(1024);
    Node* const first = nodes.allocate(2);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(first) % 16, 0u);
    // 500 runs of 2 fill 1000 of the 1024 nodes without a gap.
    for (int i = 1; i < 500; ++i)
        ASSERT_EQ(nodes.allocate(2), first + 2 * i);
    EXPECT_EQ(nodes.getReserved(), 1024u);
    // The 24 nodes left are too few, so the run gets a chunk of exactly 600. That one is full at
    // once, and the next small run opens a regular chunk.
    nodes.allocate(600);
    EXPECT_EQ(nodes.getReserved(), 1024u + 600);
    nodes.allocate(2);
    EXPECT_EQ(nodes.getReserved(), 1024u + 600 + 1024);
    EXPECT_EQ(nodes.getAllocated(), 1602u);

    // Neither a chunk, nor a place for it in the list.
    for (int refuseAfter : {0, 1}) {
        nodes.clear();
        EXPECT_TRUE(memory.mBlocks.empty());
        memory.mnRefuseAfter = refuseAfter;
        EXPECT_EQ(nodes.allocate(2), nullptr);
        EXPECT_TRUE(memory.mBlocks.empty());
    }
    // This many nodes of 32 bytes overflow 64 bits. The failure must leave the allocator usable.
    EXPECT_EQ(nodes.allocate(UINT64_MAX / 16), nullptr);
    EXPECT_NE(nodes.allocate(2), nullptr);
}

} // namespace
