#include "math/QelUnits.h"

#include <gtest/gtest.h>

#include <string>

#include "ReportedMessages.h"

TEST(Units, ConvertBetweenLengths) {
    EXPECT_DOUBLE_EQ(QelConvertUnits(kQelUnitMillimetres, 1, kQelUnitInches), 25.4);
    EXPECT_DOUBLE_EQ(QelConvertUnits(kQelUnitInches, 72, kQelUnitPoints), 72 * 0.352778 / 25.4);
    const float4 four = QelConvertUnits(kQelUnitMillimetres, float4(1, 2, 0, -1), kQelUnitInches);
    EXPECT_EQ(four.y, 50.8f);
    EXPECT_EQ(four.w, -25.4f);
}

TEST(Units, PixelsUseTheDensityOfTheCallAndElseTheFirstOne) {
    ReportedMessages messages;
    const double ten = 10, four = 4, none = 0;
    EXPECT_DOUBLE_EQ(QelConvertUnits(kQelUnitPixels, 5, kQelUnitMillimetres, &ten), 50);
    EXPECT_DOUBLE_EQ(QelConvertUnits(kQelUnitPixels, 5, kQelUnitMillimetres, &four), 20);
    EXPECT_EQ(messages.Count(), 0);
    EXPECT_DOUBLE_EQ(QelConvertUnits(kQelUnitPixels, 5, kQelUnitMillimetres), 50);
    EXPECT_EQ(messages.Count("only be converted with a density"), 1);
    EXPECT_DOUBLE_EQ(QelConvertUnits(kQelUnitPixels, 5, kQelUnitMillimetres, &none), 5);
    EXPECT_EQ(messages.Count("density is too small"), 1);
}

TEST(Units, AnUnknownUnitIsReportedAndHasSizeOne) {
    for (int32_t unit : {-1, 7, 1 << 30}) {
        ReportedMessages messages;
        EXPECT_EQ(QelConvertUnits(kQelUnitMillimetres, 3, unit), 3);
        EXPECT_EQ(messages.Count(), 1);
    }
}

TEST(Units, ListsWhatTheUserCanPick) {
    const std::span<const QelPrintUnitItem> items = QelGetPrintUnitList();
    ASSERT_EQ(items.size(), 4u);
    for (int index = 1; index <= 4; ++index) {
        EXPECT_EQ(QelPrintUnitIdAt(index), items[index - 1].id);
        EXPECT_EQ(QelPrintUnitIndexOfId(items[index - 1].id), index);
        EXPECT_STREQ(QelPrintUnitKeyAt(index), items[index - 1].shortKey);
    }
    EXPECT_EQ(QelPrintUnitIndexOfId(kQelUnitPicas), -1);
    // Hosts show the centimetre text for an unknown index, though the unit is millimetres.
    for (int index : {0, 5}) {
        EXPECT_EQ(QelPrintUnitIdAt(index), kQelUnitMillimetres);
        EXPECT_STREQ(QelPrintUnitKeyAt(index), "$$$/QelPrintUnitItem/CM=cm");
    }
}
