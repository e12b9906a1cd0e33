#include "base/QelUnicode.h"

#include <gtest/gtest.h>

#include <string>

namespace {

struct Wide {
    bool legal;
    std::u16string text;
};

Wide ToWide(const std::string& source, size_t capacity = 64) {
    std::u16string buffer(capacity + 1, u'!');
    const bool legal = QelUTF8ToUTF16String(source.c_str(), buffer.data(), capacity);
    EXPECT_EQ(buffer[capacity], u'!');
    return {legal, buffer.c_str()};
}

std::string ToNarrow(const std::u16string& source, size_t capacity = 64) {
    std::string buffer(capacity + 1, '!');
    EXPECT_TRUE(QelUTF16ToUTF8String(source.c_str(), buffer.data(), capacity));
    EXPECT_EQ(buffer[capacity], '!');
    return buffer.c_str();
}

TEST(Unicode, ConvertsBothWays) {
    const std::string narrow = "a\u00e9\u20ac\U0001F600\U0010FFFF";
    const std::u16string wide = u"a\u00e9\u20ac\U0001F600\U0010FFFF";
    EXPECT_TRUE(ToWide(narrow).legal);
    EXPECT_EQ(ToWide(narrow).text, wide);
    EXPECT_EQ(ToNarrow(wide), narrow);
}

TEST(Unicode, StopsAtIllegalUTF8) {
    const char* const illegal[] = {
        "ab\x80z",         // starts nothing
        "ab\xC0\xAFz",     // overlong
        "ab\xE0\x80\xAFz", // overlong
        "ab\xED\xA0\x80z", // half a surrogate pair
        "ab\xF4\x90\x80\x80z",
        "ab\xF8\x88\x80\x80\x80z",
        "ab\xE2\x82zz",
    };
    for (const char* text : illegal) {
        EXPECT_FALSE(ToWide(text).legal) << text;
        EXPECT_EQ(ToWide(text).text, u"ab") << text;
    }
}

TEST(Unicode, CutTextCountsAsSuccess) {
    EXPECT_EQ(ToWide("0123456789", 4).text, u"012");
    EXPECT_TRUE(ToWide("0123456789", 4).legal);
    EXPECT_TRUE(ToWide("ab\xE2\x82").legal);
    EXPECT_EQ(ToWide("ab\xE2\x82").text, u"ab");
    EXPECT_EQ(ToWide("ab\U0001F600", 4).text, u"ab") << "no half pairs";
    EXPECT_EQ(ToNarrow(u"ab\u20ac", 5), "ab") << "no half sequences";
}

TEST(Unicode, LetsHalfPairsThrough) {
    EXPECT_EQ(ToNarrow({u'a', 0xD83D}), "a") << "a high half at the end is cut off";
    EXPECT_EQ(ToNarrow({0xDE00, u'a'}),
              "\xED\xB8\x80"
              "a");
}

TEST(Unicode, WidensByteByByteWhatIsNoUTF8) {
    std::u16string buffer(2049, u'!');
    QelNarrowToWide(buffer.data(), 2048, "\xE9t");
    EXPECT_EQ(buffer.c_str(), std::u16string({0xFFE9, u't'}));
    QelNarrowToWide(buffer.data(), 2048, "");
    EXPECT_EQ(buffer[0], 0);
    QelNarrowToWide(buffer.data(), 2048, "\u00e9\xE9");
    EXPECT_EQ(buffer.c_str(), std::u16string(u"\u00e9")) << "the first sequence decides";

    QelNarrowToWide(buffer.data(), 2048, std::string(3000, '\xE9').c_str());
    EXPECT_EQ(buffer.c_str(), std::u16string(2047, 0xFFE9));
    EXPECT_EQ(buffer[2048], u'!');
}

} // namespace
