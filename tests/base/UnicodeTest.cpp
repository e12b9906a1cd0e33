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

TEST(Unicode, ConvertsToAndFromCodePoints) {
    const std::string narrow = "a\u00e9\u20ac\U0001F600";
    const std::u16string wide = u"a\u00e9\u20ac\U0001F600";
    const std::u32string codes = U"a\u00e9\u20ac\U0001F600";
    char narrowBuffer[16];
    char16_t wideBuffer[16];
    char32_t codeBuffer[16];
    EXPECT_TRUE(QelUTF8ToUTF32String(narrow.c_str(), codeBuffer, 16));
    EXPECT_EQ(codeBuffer, codes);
    EXPECT_TRUE(QelUTF16ToUTF32String(wide.c_str(), codeBuffer, 4));
    EXPECT_EQ(codeBuffer, codes.substr(0, 3));
    EXPECT_TRUE(QelUTF32ToUTF8String(codes.c_str(), narrowBuffer, 16));
    EXPECT_EQ(narrowBuffer, narrow);
    EXPECT_TRUE(QelUTF32ToUTF16String(codes.c_str(), wideBuffer, 16));
    EXPECT_EQ(wideBuffer, wide);

    const char32_t damaged[] = {0x110000, 0xD83D, 'a', 0};
    EXPECT_TRUE(QelUTF32ToUTF16String(damaged, wideBuffer, 16));
    EXPECT_EQ(wideBuffer, std::u16string({0xFFFD, 0xFFFD, u'a'}));
    EXPECT_TRUE(QelUTF32ToUTF8String(damaged, narrowBuffer, 16));
    EXPECT_EQ(narrowBuffer, std::string("\uFFFD\xED\xA0\xBD") + "a");
}

TEST(Unicode, StopsInFrontOfWhatItCannotConvert) {
    using enum QelConversionResult;
    const auto expectStop = [](std::u16string_view text, size_t room, QelConversionMode mode,
                               QelConversionResult result, int read, int written) {
        char buffer[8];
        const char16_t* source = text.data();
        char* target = buffer;
        EXPECT_EQ(QelConvertUTF(&source, text.data() + text.size(), &target, buffer + room, mode),
                  result);
        EXPECT_EQ(source - text.data(), read);
        EXPECT_EQ(target - buffer, written);
    };
    const char16_t loneHalf[] = {u'a', 0xDE00, u'b'}, halfAtEnd[] = {u'a', 0xD83D};
    expectStop(u"a\u20ac", 8, QelConversionMode::kStrict, kOk, 2, 4);
    expectStop(u"a\u20ac", 3, QelConversionMode::kStrict, kTargetExhausted, 1, 1);
    expectStop({loneHalf, 3}, 8, QelConversionMode::kStrict, kSourceIllegal, 1, 1);
    expectStop({loneHalf, 3}, 8, QelConversionMode::kLenient, kOk, 3, 5);
    expectStop({halfAtEnd, 2}, 8, QelConversionMode::kStrict, kSourceExhausted, 1, 1);
}

TEST(Unicode, KnowsOneLegalSequence) {
    EXPECT_TRUE(QelIsLegalUTF8("\u20ac", 3));
    EXPECT_FALSE(QelIsLegalUTF8("\u20ac", 2));
    EXPECT_FALSE(QelIsLegalUTF8("aa", 2));
    EXPECT_FALSE(QelIsLegalUTF8("", 0));
    EXPECT_FALSE(QelIsLegalUTF8("\xC0\xAF", 2));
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
