#include "base/QelText.h"

#include <gtest/gtest.h>

namespace {

// Runs an operation that works in place.
template <typename Operation>
std::string InPlace(const char* text, Operation operation) {
    char buffer[64];
    QelCopyText(buffer, sizeof buffer, text);
    operation(buffer);
    return buffer;
}

TEST(Text, ComparesWithoutCase) {
    EXPECT_EQ(QelStrCompareNoCase("Diffuse", "dIFFUSE", 255), 0);
    EXPECT_EQ(QelStrCompareNoCase("Diffuse", "Diffus", 255), 1);
    EXPECT_EQ(QelStrCompareNoCase("abcx", "ABCY", 2), 0) << "n + 1 characters count";
    EXPECT_EQ(QelStrCompareNoCase("abcx", "ABCY", 3), 1);
    EXPECT_EQ(QelStrCompareNoCase(nullptr, nullptr, 255), 1);
    EXPECT_TRUE(QelStringEqualNoCase(".PNG", ".png"));
    EXPECT_FALSE(QelStringEqualNoCase(".png", ".pngx"));
    EXPECT_TRUE(QelStringContainsNoCase("GeForce", "FORCE"));
    EXPECT_TRUE(QelStringContainsNoCase("", ""));
    EXPECT_FALSE(QelStringContainsNoCase("a", "ab"));
}

TEST(Text, Trims) {
    EXPECT_EQ(InPlace(" \t a b \n", QelTrimLeft), "a b \n");
    EXPECT_EQ(InPlace(" \t a b \n", QelTrimRight), " \t a b");
    EXPECT_EQ(InPlace("  ", QelTrimLeft), "");
    EXPECT_EQ(InPlace("  ", QelTrimRight), "");
    EXPECT_EQ(InPlace("my file.v2\\a/b", QelUnderscoreSeparators), "my_file_v2_a_b");
}

TEST(Text, EscapesBackslashesWhileTheyFit) {
    bool escaped = true;
    const auto escape = [&](size_t capacity) {
        return InPlace("a\\b\\",
                       [&](char* text) { escaped = QelEscapeBackslashes(text, capacity); });
    };
    EXPECT_EQ(escape(9), "a\\\\b\\\\");
    EXPECT_TRUE(escaped);
    EXPECT_EQ(escape(8), "a\\b\\");
    EXPECT_FALSE(escaped);
}

TEST(Text, MakesIdentifiers) {
    const struct {
        const char* text;
        size_t maxLength;
        const char* identifier;
    } cases[] = {
        {"\"3d \"", 20, "N3d"}, {" my mesh-2\xE9", 20, "my_mesh_2"},
        {"12345", 3, "N12"},    {"abcdef", 3, "abc"},
        {" \" ", 20, ""},       {"a\xE9z", 20, "a_z"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(InPlace(c.text, [&](char* text) { QelMakeIdentifier(text, c.maxLength); }),
                  c.identifier);
}

TEST(Text, TakesTokensOff) {
    char text[] = ",,One  two;3";
    char token[4];
    EXPECT_FALSE(QelNextToken(token, sizeof token, text, false, ',', false));
    EXPECT_STREQ(text, "One  two;3");
    EXPECT_TRUE(QelNextToken(token, sizeof token, text, true, ',', true));
    EXPECT_STREQ(token, "one");
    EXPECT_STREQ(text, "two;3");
    EXPECT_TRUE(QelNextToken(token, sizeof token, text, true, ',', false));
    EXPECT_STREQ(token, "two") << "a token that doesn't fit is cut";
    EXPECT_STREQ(text, "");
    EXPECT_FALSE(QelNextToken(token, sizeof token, text, true, ',', false));
}

} // namespace
