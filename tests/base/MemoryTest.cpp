#include "base/QelMemory.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <limits>
#include <stdexcept>

#include "base/QelAssert.h"
#include "records/engine/QelErrorCode.h"
#include "tests/base/LogCapture.h"

namespace {

int gHostBlocks = 0;

void* HostAllocate(uint64_t byteCount) {
    ++gHostBlocks;
    return std::malloc(byteCount);
}

void HostFree(void* block) {
    --gHostBlocks;
    std::free(block);
}

QelErrorCode CodeThrownBy(void (*action)()) {
    try {
        action();
    } catch (const qel_exception& exception) {
        return exception.code;
    }
    return QEL_ERROR_NONE;
}

class Memory : public testing::Test {
protected:
    ~Memory() override { QelMemorySetHooks(nullptr, nullptr); }
};

TEST_F(Memory, GoesThroughTheHostsHooksOnlyAsAPair) {
    gHostBlocks = 0;
    QelMemorySetHooks(HostAllocate, HostFree);
    void* block = QelMemoryAllocTracked(16, false);
    EXPECT_EQ(gHostBlocks, 1);
    QelMemoryFree(block);
    EXPECT_EQ(gHostBlocks, 0);

    for (bool onlyAllocate : {true, false}) {
        QelMemorySetHooks(onlyAllocate ? HostAllocate : nullptr, onlyAllocate ? nullptr : HostFree);
        QelMemoryFree(QelMemoryAllocTracked(16, false));
        EXPECT_EQ(gHostBlocks, 0);
    }
}

TEST_F(Memory, FailureIsNullOrTheEnginesException) {
    const QelAllocateFunction failing[] = {
        [](uint64_t) -> void* { return nullptr; },
        [](uint64_t) -> void* { throw std::runtime_error("the host's own trouble"); },
    };
    for (QelAllocateFunction allocate : failing) {
        QelMemorySetHooks(allocate, HostFree);
        EXPECT_EQ(QelMemoryAllocTracked(16, false), nullptr);
        EXPECT_EQ(CodeThrownBy([] { QelMemoryAllocTracked(16, true); }), QEL_ERROR_MEMORY);
    }
}

TEST_F(Memory, ReallocKeepsNoMoreThanTheNewBlockHolds) {
    auto* old = static_cast<char*>(QelMemoryAllocTracked(64, true));
    std::memset(old, 'x', 64);
    auto* smaller = static_cast<char*>(QelMemoryRealloc(old, 8, 64));
    EXPECT_EQ(std::string(smaller, 8), "xxxxxxxx");

    void* fresh = QelMemoryRealloc(smaller, 8, 0);
    EXPECT_EQ(smaller[7], 'x') << "the old block stays with the caller when nothing is kept";
    QelMemoryFree(smaller);
    QelMemoryFree(fresh);
}

TEST_F(Memory, ErrorsAndAssertionsNameTheirPlaceInTheLog) {
    const LogCapture log;
    QelErrorCode error = QEL_ERROR_NONE;
    const int line = __LINE__ + 1;
    QelSetMemoryError(&error);
    QEL_ASSERT(error == QEL_ERROR_NONE);
    QEL_ASSERT(error == 3);
    QEL_ASSERT(false, "at 100%");
    QEL_ASSERT(line < 0, "The host's numbers", 4294967295u, -0.25f);
    const std::string at = "MemoryTest.cpp:";
    const std::string failed = " >>>>>ERROR!!! FAILED QEL_ASSERT: " + at;
    EXPECT_EQ(error, QEL_ERROR_MEMORY);
    EXPECT_EQ(log.Text(), " QEL_ERROR_MEMORY set at " + at + std::to_string(line) + "\n" + failed +
                              std::to_string(line + 1) + ": , [ error == QEL_ERROR_NONE ]\n" +
                              failed + std::to_string(line + 3) + ": , [ false ]\n - at 100% -\n" +
                              failed + std::to_string(line + 4) +
                              ": , [ line < 0 ]\n - The host's numbers (4294967295, -0.25) -\n");
}

TEST_F(Memory, NarrowingASizeAssertsAndTruncates) {
    const LogCapture log;
    EXPECT_EQ(QelSafeCastToInt32(0x7fffffff), 0x7fffffff);
    EXPECT_EQ(log.Text(), "");
    EXPECT_EQ(QelSafeCastToInt32(0x80000000), std::numeric_limits<int32_t>::min());
    EXPECT_NE(log.Text().find("[ x < 0x80000000 ]"), std::string::npos);
    EXPECT_EQ(QelSafeCastToUInt32(0x100000002), 2u);
    EXPECT_NE(log.Text().find("[ x < 0xffffffff ]"), std::string::npos);
}

TEST(BadFloat, IsWhatIsNotFinite) {
    EXPECT_TRUE(QEL_BAD_FLOAT(std::nanf("")));
    EXPECT_TRUE(QEL_BAD_FLOAT(-INFINITY));
    EXPECT_FALSE(QEL_BAD_FLOAT(std::numeric_limits<float>::max()));
}

} // namespace
