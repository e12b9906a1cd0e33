#include <gtest/gtest.h>
#include <unistd.h>

#include <string>

#include "plugin/PluginMain.h"
#include "records/QelHostResult.h"
#include "records/QelPluginSelector.h"
#include "records/engine/AboutParamBlock.h"
#include "records/engine/PluginGlobals.h"

namespace {

// The about box writes to the standard output and waits for keys on the standard input.
class AboutBox : public testing::Test {
protected:
    // What a user sees who types these keys.
    std::string Show(const std::string& keys, AboutParamBlock block, intptr_t dataSlot = 0) {
        int ends[2];
        EXPECT_EQ(pipe(ends), 0);
        EXPECT_EQ(write(ends[1], keys.data(), keys.size()), ssize_t(keys.size()));
        close(ends[1]);
        const int input = dup(STDIN_FILENO);
        dup2(ends[0], STDIN_FILENO);
        close(ends[0]);

        testing::internal::CaptureStdout();
        PluginMain(kSelectorAbout, &block, &dataSlot, &fResult);
        const std::string shown = testing::internal::GetCapturedStdout();

        char unread;
        fUnread = static_cast<int>(read(STDIN_FILENO, &unread, 1));
        dup2(input, STDIN_FILENO);
        close(input);
        return shown;
    }

    static constexpr int16_t kHostsValue = 5;
    int fSuite = 0;
    int16_t fResult = kHostsValue;
    int fUnread = 0;
};

TEST_F(AboutBox, ClosesOnACommandAndLeavesTheResult) {
    for (const std::string key : {"\n", "\r", "\x1b", "\x1b[<0;3;2M"}) {
        const bool endsInput = key == "\x1b"; // or it would begin a sequence
        const std::string shown =
            Show("ab\x1b[A" + key + (endsInput ? "" : "z"), {nullptr, &fSuite});
        EXPECT_NE(shown.find(" About Quillmere 3D Engine "), shown.npos);
        EXPECT_NE(shown.find("Quillmere 3D Engine Version 1.0"), shown.npos);
        EXPECT_EQ(shown.find("$$$"), shown.npos);
        EXPECT_EQ(fUnread, endsInput ? 0 : 1);
        EXPECT_EQ(fResult, kHostsValue);
    }
}

TEST_F(AboutBox, ReportsThatDialogsCannotStart) {
    EXPECT_EQ(Show("\n", {nullptr, nullptr}), "");
    EXPECT_EQ(fResult, kResultDialogInitFailed);
}

TEST_F(AboutBox, StaysAwayFromAHostWithGlobals) {
    PluginGlobals globals{nullptr, kHostsValue};
    PluginGlobals* handle = &globals;
    EXPECT_EQ(Show("\n", {nullptr, &fSuite}, reinterpret_cast<intptr_t>(&handle)), "");
    EXPECT_EQ(fResult, kResultNoError);
    EXPECT_EQ(globals.result, kResultNoError);
}

} // namespace
