#include "base/QelFiles.h"

#include <gtest/gtest.h>

#include "tests/base/LogCapture.h"

TEST(Files, ComeBackAsTheyWereWritten) {
    const TemporaryHome home;
    const std::string path = home.Path() + "/t\u00e4xt.txt", text("two\r\nlines\0and a half", 21);
    EXPECT_TRUE(QelWriteFile(path.c_str(), "something much longer that is to go away"));
    EXPECT_TRUE(QelWriteFile(path.c_str(), text));
    EXPECT_EQ(QelReadFile(path.c_str()), text);

    EXPECT_TRUE(QelWriteFile(path.c_str(), ""));
    for (const char* unreadable : {path.c_str(), home.Path().c_str(), "/nowhere/at/all", ""})
        EXPECT_EQ(QelReadFile(unreadable), std::nullopt) << unreadable;
    EXPECT_EQ(QelReadFile(nullptr), std::nullopt);
    EXPECT_FALSE(QelWriteFile(nullptr, text));
    EXPECT_FALSE(QelWriteFile("/nowhere/at/all", text));
    EXPECT_FALSE(QelWriteFile("/dev/full", text));
}
