/*
 * Checks when the threads for building are started and that a failure to start them is reported.
 * The body of each check runs in a child process, which passes its verdict to EXPECT_EXIT as an
 * exit code.
 */
#include "zyn/renderers/pool/BuildThreads.h"

#include <gtest/gtest.h>

#include <sys/resource.h>
#include <unistd.h>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "../SceneParts.h"
#include "zyn/scene/Scene.h"

namespace {

using namespace ZYN;

// Each case is a process of its own, which has no threads yet.
class BuildThreadsDeathTest : public testing::Test {
protected:
    // This style runs the test program anew for the child instead of going on from a fork, so
    // threads of other tests do not count.
    BuildThreadsDeathTest() { GTEST_FLAG_SET(death_test_style, "threadsafe"); }

    static int64_t countThreads() {
        const std::filesystem::directory_iterator threads("/proc/self/task");
        return std::distance(begin(threads), std::filesystem::directory_iterator());
    }
    // _exit runs no destructors or exit handlers, which might wait for the threads.
    [[noreturn]] static void end(bool isGood) { _exit(isGood ? 0 : 1); }
};

TEST_F(BuildThreadsDeathTest, AreNotNeededForSmallMeshes) {
    const auto prepare = [] {
        const Ref<Scene> scene(new Scene);
        scene->setRoot(Place(MakeSquare(8), Ref<IShader>(new PlainShader)));
        const int64_t before = countThreads();
        end(scene->prepareRayQuery() && countThreads() == before);
    };
    EXPECT_EXIT(prepare(), testing::ExitedWithCode(0), "");
}

TEST_F(BuildThreadsDeathTest, AreThereOrTheirLackIsTold) {
    const auto startWithin = [](rlim_t more) {
        int64_t pages = 0;
        std::ifstream("/proc/self/statm") >> pages;
        // The limit is what the process occupies now plus the given room: 1 TiB is plenty, while 1
        // MiB has to make the start throw.
        const rlim_t most = rlim_t(pages * getpagesize()) + more;
        const rlimit limit = {most, most};
        setrlimit(RLIMIT_AS, &limit);
        try {
            StartBuildThreads();
        } catch (const std::exception&) {
            return false;
        }
        return true;
    };
    EXPECT_EXIT(end(startWithin(rlim_t(1) << 40)), testing::ExitedWithCode(0), "");
    EXPECT_EXIT(end(!startWithin(1 << 20)), testing::ExitedWithCode(0), "");
}

} // namespace
