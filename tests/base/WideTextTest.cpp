#include "base/QelWideText.h"

#include <gtest/gtest.h>

#include <string>

TEST(WideText, JoinsWithinItsCapacity) {
    char16_t text[8] = u"ab";
    QelWideConcat(text, u"cd");
    EXPECT_EQ(text, std::u16string(u"abcd"));
    QelWideConcatBounded(text, 7, u"efgh");
    EXPECT_EQ(text, std::u16string(u"abcdef"));
    QelWideConcatBounded(text, 4, u"x");
    EXPECT_EQ(text, std::u16string(u"abc"));

    const char16_t* const source = u"copied";
    QelWideCopyTo(text, source);
    EXPECT_EQ(text, std::u16string(source));
    QelWideCopyTo(text, nullptr);
    EXPECT_EQ(text, std::u16string(source));
}

TEST(WideText, ComparesUnitForUnit) {
    const char16_t* const texts[] = {u"a", u"ab", u"b", u"", nullptr};
    for (const char16_t* a : texts)
        for (const char16_t* b : texts)
            EXPECT_EQ(QelWideCompare(a, b), a && a == b ? 0 : 1);

    char16_t wide[8];
    char narrow[8];
    QelNarrowToWideBytes(wide, "\xE9t");
    EXPECT_EQ(wide, std::u16string({0xFFE9, u't'}));
    EXPECT_EQ(QelNarrowWideCompare("\xE9t", wide), 0);
    EXPECT_EQ(QelNarrowWideCompare("\xE9", wide), 1);
    EXPECT_EQ(QelNarrowWideCompare("\xE9t", nullptr), 1);
    QelWideToNarrowLowBytes(narrow, wide);
    EXPECT_STREQ(narrow, "\xE9t");
}

TEST(WideText, TakesPathsApart) {
    EXPECT_EQ(QelWideFindExtension(u"a.b.png"), std::u16string(u".png"));
    EXPECT_EQ(QelWideFindExtension(u".png"), std::u16string(u".png"));
    EXPECT_EQ(QelWideFindExtension(u"name"), std::u16string(u"name"));
    EXPECT_EQ(QelWideFindExtension(u""), nullptr);

    char16_t folder[8] = u"-";
    EXPECT_EQ(QelWideGetFolderPart(folder, u"name"), -1);
    EXPECT_EQ(QelWideGetFolderPart(folder, u"\\name"), 0);
    EXPECT_EQ(folder, std::u16string(u"-"));
    EXPECT_EQ(QelWideGetFolderPart(folder, u"a\\b/name"), 0);
    EXPECT_EQ(folder, std::u16string(u"a\\b"));
}
