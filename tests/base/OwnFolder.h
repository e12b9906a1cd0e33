// For tests that put marker files beside the program, where those that run at the same time would
// find them, too.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

// Runs the current test again as a program in a folder of its own. True there, where the test goes
// on, and false in the first program, which is done.
inline bool RunsInOwnFolder() {
    constexpr char kMark[] = "QUILLMERE_TEST_IN_OWN_FOLDER";
    if (std::getenv(kMark)) return true;
    namespace fs = std::filesystem;
    const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
    const std::string name = std::string(test.test_suite_name()) + "." + test.name();
    const fs::path program = fs::read_symlink("/proc/self/exe");
    const fs::path folder = program.parent_path() / ("folder of " + name);
    fs::remove_all(folder);
    fs::create_directory(folder);
    fs::create_hard_link(program, folder / "test");
    const std::string command = std::string(kMark) + "=1 '" + (folder / "test").string() +
                                "' '--gtest_filter=" + name + "'";
    EXPECT_EQ(std::system(command.c_str()), 0);
    fs::remove_all(folder);
    return false;
}
