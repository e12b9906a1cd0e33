#include "base/QelLog.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>
#include <vector>

#include "base/QelFormat.h"
#include "tests/base/LogCapture.h"

namespace {

// The compiler would complain about formats that are wrong on purpose.
#pragma GCC diagnostic ignored "-Wformat"
#pragma GCC diagnostic ignored "-Wformat-extra-args"

TEST(Log, FormatsWithItsOwnRules) {
    const LogCapture log;
    const char* missing = nullptr;
    QelLogPrint("%d %i %x %X %s %f|\n", -1, 2, 255, 255, "text", 1.0);
    QelLogPrint("%s\n", missing);
    QelLogPrint("x\\ny");
    QelLogPrint("a%lb\n", 1L);
    QelLogPrint("c%");
    using namespace std::string_literals;
    EXPECT_EQ(log.Text(),
              " -1 2 ff FF text 1.00000|\n (null)\n x\ny aunsupported format flag 'l'\n"
              " cunsupported format flag '\0'\n"s);
}

TEST(Log, IsSilentUntilAskedAndWithoutAName) {
    EXPECT_EQ(QelLogPrint, QelLogNoOp);
    const LogCapture log;
    const std::string name = QelLogGetFileName();
    EXPECT_EQ(QelLogPrint, QelLogFileSink);
    QelLogInit(kQelLogToFile, nullptr);
    EXPECT_EQ(QelLogPrint, QelLogFileSink);
    EXPECT_EQ(QelLogGetFileName(), name);
    QelLogInit(kQelLogOff, nullptr);
    EXPECT_EQ(QelLogPrint, QelLogNoOp);
}

TEST(Log, HasAFileOfItsOwnWhenProgramsStartTogether) {
    const TemporaryHome home;
    std::set<std::string> names;
    for (int program = 0; program < 5; ++program) {
        QelLogInit(kQelLogToFile, "log");
        QelLogPrint("%d", program);
        names.insert(QelLogGetFileName());
        EXPECT_EQ(ReadFile(QelLogGetFileName()).substr(1), std::to_string(program));
    }
    EXPECT_EQ(names.size(), 5u);
    QelLogInit(kQelLogOff, nullptr);
}

TEST(Log, TouchesNoDiskWhileItIsOff) {
    const TemporaryHome home;
    QelLogInit(kQelLogOff, nullptr);
    QelLogPrint("nothing\n");
    QelXMLLogPrint("nothing\n");
    EXPECT_TRUE(std::filesystem::is_empty(home.Path()));
}

TEST(Log, RemembersOneLevelOfPrefix) {
    const LogCapture log;
    QelLogClearPrefix();
    QelLogPushPrefix("A>");
    QelLogPushPrefix("B>");
    QelLogPrint("1\n");
    QelLogPopPrefix();
    QelLogPrint("2\n");
    QelLogPopPrefix();
    QelLogPrint("3\n");
    EXPECT_EQ(log.Text(), "A>B> 1\nA> 2\nA> 3\n");

    QelLogPushPrefix(std::string(500, 'x').c_str());
    EXPECT_EQ(std::string(QelLogPrefix).size(), 254u);
    QelLogClearPrefix();
}

TEST(Log, IsMutedWhileAGuardSaysSo) {
    const LogCapture log;
    {
        const QelLogMuteGuard open(false);
        QelLogPrint("1\n");
        const QelLogMuteGuard muted(true);
        QelLogPrint("2\n");
    }
    QelLogPrint("3\n");
    EXPECT_EQ(log.Text(), " 1\n 3\n");
}

TEST(Log, KeepsMessagesOfThreadsApart) {
    const LogCapture log;
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([] {
            for (int n = 0; n < 50; ++n)
                QelLogPrint("%s %s\n", "one", "message");
        });
    for (std::thread& thread : threads)
        thread.join();
    std::string expected;
    for (int i = 0; i < 200; ++i)
        expected += " one message\n";
    EXPECT_EQ(log.Text(), expected);
}

TEST(Format, CutsToTheBuffer) {
    char text[65] = {};
    text[64] = '!';
    QelSprintf64(text, "%s", std::string(100, 'x').c_str());
    EXPECT_EQ(text, std::string(63, 'x'));
    EXPECT_EQ(text[64], '!');
    char longText[2048];
    EXPECT_EQ(QelSprintf2048(longText, "%s", std::string(3000, 'x').c_str()), 2047);
    EXPECT_EQ(QelSprintf2048(longText, "%d", 12), 2);
}

TEST(Format, GroupsThousands) {
    EXPECT_STREQ(QelFormatWithThousands(999), "999");
    EXPECT_STREQ(QelFormatWithThousands(1000), "1,000");
    EXPECT_STREQ(QelFormatWithThousands(1002003), "1,002,003");
    EXPECT_STREQ(QelFormatWithThousands(1234567890), "1234,567,890");
}

} // namespace
