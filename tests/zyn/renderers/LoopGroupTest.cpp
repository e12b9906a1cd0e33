/*
 * Runs loops through a pool of threads and checks that each index is done once, that progress is
 * reported from start to end, and how stops, exceptions, thread counts and priorities act on a
 * loop. Counting is the loop body: it tallies the indices and can run an extra action on them to
 * slow, hold or break the loop. Reports and Aborts record what the pool tells its caller. Tests
 * that change settings make a LoopGroup of their own, as the others share the one behind
 * instance().
 */
#include "zyn/renderers/pool/LoopGroup.h"

#include <gtest/gtest.h>

#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <functional>
#include <stdexcept>

#include "zyn/core/objects/Ref.h"
#include "zyn/renderers/pool/IProgressCallback.h"
#include "zyn/renderers/pool/OnAbortFunction.h"

namespace {

using namespace ZYN;

// Counts how often each index is done.
class Counting : public LoopThreadFunction {
public:
    explicit Counting(int size) : mDone(size) {}

    void runIndex(int thread, int index) override {
        mnHighestThread = std::max<int>(mnHighestThread, thread);
        ++mDone[index];
        if (mAction) mAction(index);
    }
    // Neither notes the thread nor calls mAction, unlike runIndex. The bound is 7 because no test
    // asks for a larger chunk.
    void runRange(int, int begin, int end) override {
        EXPECT_LE(end - begin, 7);
        for (int i = begin; i < end; ++i)
            ++mDone[i];
    }
    // Also checks that no index was done twice, so a sum equal to the size of the loop means that
    // each was done exactly once.
    int sum() const {
        int sum = 0;
        for (const std::atomic<int>& done : mDone) {
            EXPECT_LE(done, 1);
            sum += done;
        }
        return sum;
    }

    std::function<void(int)> mAction;
    std::vector<std::atomic<int>> mDone;
    // Starts below thread 0, so that the check against the size also holds for an empty loop: -1 <
    // 0.
    std::atomic<int> mnHighestThread = -1;
};

class Reports : public IProgressCallback {
public:
    explicit Reports(int stopAt = -1) : mnStopAt(stopAt) {}
    bool progress(int done, int total) override {
        mReports.push_back({done, total});
        // After the push, size() - 1 is the zero-based number of this report. It can't be -1, so
        // the default stopAt never asks for a stop.
        return static_cast<int>(mReports.size()) - 1 != mnStopAt;
    }
    unsigned pollIntervalMs() override { return 1; }

    const int mnStopAt;
    std::vector<std::pair<int, int>> mReports;
};

struct Aborts : OnAbortFunction {
    void onAbort() override { ++mnAborts; }
    // Atomic because loop threads watch it from mAction while onAbort raises it.
    std::atomic<int> mnAborts = 0;
};

TEST(LoopGroup, DoesEachIndexOnce) {
    LoopGroup& group = LoopGroup::instance();
    for (int chunk : {0, 1, 7})
        for (int size : {0, 1, 3, 1000}) {
            Counting counting(size);
            EXPECT_TRUE(group.run(&counting, 0, size, nullptr, nullptr, chunk));
            EXPECT_EQ(counting.sum(), size) << chunk;
            EXPECT_LT(counting.mnHighestThread, size); // three indices wake three threads
        }
    // The end is exclusive: 4 to 10 covers the indices 4 to 9, six in all.
    Counting part(10);
    EXPECT_TRUE(group.run(&part, 4, 10));
    EXPECT_EQ(part.sum(), 6);
}

TEST(LoopGroup, UsesAsManyThreadsAsAsked) {
    LoopGroup group;
    group.setThreadCount(1);
    // Neither 0 nor a count above the processors may replace the 1 set before, so the whole loop
    // stays on thread 0.
    group.setThreadCount(0);
    group.setThreadCount(group.getProcessorCount() + 1);
    Counting counting(1000);
    group.run(&counting, 0, 1000);
    EXPECT_EQ(counting.mnHighestThread, 0);
}

TEST(LoopGroup, ReportsFromTheFirstToTheLastIndex) {
    const Ref<Reports> reports(new Reports(0)); // the first answer counts for nothing
    Counting counting(20);
    counting.mAction = [](int) { std::this_thread::sleep_for(std::chrono::milliseconds(5)); };
    Aborts aborts;
    EXPECT_TRUE(LoopGroup::instance().run(&counting, 0, 20, reports.get(), &aborts));
    EXPECT_EQ(counting.sum(), 20);
    EXPECT_EQ(aborts.mnAborts, 0);
    EXPECT_EQ(reports->mReports.front(), std::pair(0, 20));
    EXPECT_EQ(reports->mReports.back(), std::pair(20, 20));
    // Pairs compare by their first number first, so a sorted list means that the count of done
    // indices never falls.
    EXPECT_TRUE(std::ranges::is_sorted(reports->mReports));

    const Ref<Reports> empty(new Reports);
    EXPECT_TRUE(LoopGroup::instance().run(&counting, 0, 0, empty.get()));
    // Even an empty loop reports its beginning and its end.
    EXPECT_EQ(empty->mReports.size(), 2u);
}

TEST(LoopGroup, RunsWhatIsSetUntilSomethingElseIs) {
    LoopGroup group;
    EXPECT_TRUE(group.run(0, 100)); // nothing to do yet
    Counting counting(200);
    const Ref<Reports> reports(new Reports);
    group.setLoopFunction(&counting);
    group.setProgressCallback(reports.get());
    // Run this way, the callback that is set hears nothing, while start with waitWithProgress
    // reports to it. The two ranges don't overlap, so one Counting serves both.
    EXPECT_TRUE(group.run(0, 100, true, 7));
    EXPECT_TRUE(reports->mReports.empty());
    group.start(100, 200);
    EXPECT_TRUE(group.waitWithProgress());
    EXPECT_EQ(counting.sum(), 200);
    // The last report names the end index, 200, and not the 100 indices that this loop did.
    EXPECT_EQ(reports->mReports.back(), std::pair(200, 200));

    group.setLoopFunction(nullptr);
    EXPECT_TRUE(group.run(0, 100));
    EXPECT_EQ(counting.sum(), 200);
}

TEST(LoopGroup, ItsThreadsStandBackAsFarAsAsked) {
    LoopGroup group;
    const auto nicenessInLoop = [&group] {
        std::atomic<int> niceness;
        Counting counting(1);
        // On Linux each thread has a niceness of its own, and 0 names the calling thread, so this
        // reads the value of the thread that runs the index.
        counting.mAction = [&](int) { niceness = getpriority(PRIO_PROCESS, 0); };
        group.run(&counting, 0, 1);
        return niceness.load();
    };
    const int ofProcess = getpriority(PRIO_PROCESS, getpid());
    EXPECT_EQ(nicenessInLoop(), ofProcess);
    group.setThreadPriority(-1);
    // Priority -1 adds 5 to the niceness, up to the limit of 19: 0 becomes 5, and 16 becomes 19.
    EXPECT_EQ(nicenessInLoop(), std::min(ofProcess + 5, 19));
    EXPECT_EQ(getpriority(PRIO_PROCESS, 0), ofProcess);
}

TEST(LoopGroup, BeginsNoFurtherIndexAfterAStop) {
    const Ref<Reports> reports(new Reports(1));
    Aborts aborts;
    Counting counting(100000);
    // Each thread is held in its first index until the abort is announced, so one index for each
    // thread is the most that can have begun before it.
    counting.mAction = [&](int) {
        while (aborts.mnAborts == 0)
            std::this_thread::yield();
    };
    // A stop that the callback asks for is no failure: run answers true, and the last report still
    // gives the full total.
    EXPECT_TRUE(LoopGroup::instance().run(&counting, 0, 100000, reports.get(), &aborts));
    EXPECT_EQ(aborts.mnAborts, 1);
    EXPECT_LE(counting.sum(), LoopGroup::instance().getProcessorCount());
    EXPECT_EQ(reports->mReports.back(), std::pair(100000, 100000));
}

TEST(LoopGroup, AnswersFalseWhenAThreadThrows) {
    Counting counting(100000);
    counting.mAction = [](int index) {
        if (index == 5) throw std::runtime_error("no tile");
        // Leaves the thread that throws the time to end the loop.
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    };
    EXPECT_FALSE(LoopGroup::instance().run(&counting, 0, 100000));
    EXPECT_LT(counting.sum(), 100000);

    // The shared group has to work again after the exception. The counts are cleared first,
    // because sum() allows each index only one run.
    counting.mAction = nullptr;
    std::ranges::fill(counting.mDone, 0);
    EXPECT_TRUE(LoopGroup::instance().run(&counting, 0, 100000));
    EXPECT_EQ(counting.sum(), 100000);
}

TEST(LoopGroup, WaitsForItsThreadsWhenTheCallerThrows) {
    struct Thrower : IProgressCallback {
        bool progress(int, int) override { throw 7; }
        unsigned pollIntervalMs() override { return 1; }
    };
    const Ref<Thrower> thrower(new Thrower);
    std::atomic<int> inside = 0;
    Counting counting(100);
    counting.mAction = [&](int) {
        ++inside;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        --inside;
    };
    // The exception leaves run in the calling thread. By then no thread may still be in the
    // action, which uses counting and inside from this stack frame.
    EXPECT_THROW(LoopGroup::instance().run(&counting, 0, 100, thrower.get()), int);
    EXPECT_EQ(inside, 0);
}

} // namespace
