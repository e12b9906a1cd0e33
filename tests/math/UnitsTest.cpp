#include "math/QelUnits.h"

#include <gtest/gtest.h>

#include <string>

#include "ReportedMessages.h"

TEST(Units, ConvertBetweenLengths) {
    EXPECT_FLOAT_EQ(QelConvertUnits(kQelUnitMillimetres, 1, kQelUnitInches), 25.4f);
    EXPECT_DOUBLE_EQ(QelConvertUnitsDouble(kQelUnitInches, 72, kQelUnitPoints),
                     72 * 0.352778 / 25.4);
    float4 lengths;
    QelConvertUnitsFloat4(&lengths, kQelUnitMillimetres, float4(1, 2, 3, 4), kQelUnitCentimetres);
    EXPECT_EQ(lengths.x, 10);
    EXPECT_EQ(lengths.w, 40);
}

TEST(Units, PixelsUseTheDensityOfTheCallAndElseTheFirstOne) {
    ReportedMessages messages;
    const double ten = 10, four = 4, none = 0;
    EXPECT_DOUBLE_EQ(QelConvertUnitsDouble(kQelUnitPixels, 5, kQelUnitMillimetres, &ten), 50);
    EXPECT_DOUBLE_EQ(QelConvertUnitsDouble(kQelUnitPixels, 5, kQelUnitMillimetres, &four), 20);
    EXPECT_EQ(messages.Count(), 0);
    EXPECT_DOUBLE_EQ(QelConvertUnitsDouble(kQelUnitPixels, 5, kQelUnitMillimetres), 50);
    EXPECT_EQ(messages.Count("without relative unit data"), 1);
    EXPECT_DOUBLE_EQ(QelConvertUnitsDouble(kQelUnitPixels, 5, kQelUnitMillimetres, &none), 5);
    EXPECT_EQ(messages.Count("DPI is invalid"), 1);
}

TEST(Units, AnUnknownUnitIsReportedAndHasSizeOne) {
    for (int32_t unit : {-1, 7, 1 << 30}) {
        ReportedMessages messages;
        EXPECT_EQ(QelConvertUnits(kQelUnitMillimetres, 3, unit), 3);
        EXPECT_EQ(messages.Count(), 1);
    }
}

TEST(Units, ListsWhatTheUserCanPick) {
    const QelPrintUnitItem* items;
    int count;
    QelGetPrintUnitList(&items, &count);
    ASSERT_EQ(count, 4);
    for (int index = 1; index <= count; ++index) {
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
