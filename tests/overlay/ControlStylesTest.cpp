#include "overlay/styles/QelControlStyles.h"

#include <gtest/gtest.h>
#include <tinyxml.h>

namespace {

QelControlStyles Read(const char* text) {
    TiXmlDocument file;
    file.Parse(text);
    return QelReadControlStyles(&file);
}

TEST(ControlStyles, KeepTheirValuesForWhatTheFileLeavesOut) {
    const QelControlStyles styles = Read(R"(
        <ground_plane><x_color R="255" G="51" B="0"/><line_width value="2.5"/></ground_plane>
        <infinite_light><use_outline_for_hover flag="0"/></infinite_light>
        <drevane_control><taper_icon_position X="1" Y="2" Z="0"/></drevane_control>)");
    EXPECT_FLOAT_EQ(styles.groundPlane.axes[0].y, 0.2f);
    EXPECT_FLOAT_EQ(styles.groundPlane.axes[0].w, 1);
    EXPECT_FLOAT_EQ(styles.groundPlane.lineWidth, 2.5f);
    EXPECT_FLOAT_EQ(styles.groundPlane.axisWidth, 3);
    EXPECT_FALSE(styles.infiniteLight.outlineForHover);
    EXPECT_EQ(styles.drevane.taper.position.y, 2);
    EXPECT_EQ(styles.drevane.bend.position.x, 86);
    EXPECT_EQ(QelReadControlStyles(nullptr).intensityRing.outerDiameter, 96);
}

TEST(ControlStyles, ReadBackAsTheyWereWritten) {
    QelControlStyles styles;
    styles.spotLight.skirt = {0.2f, 0.4f, 0.6f, 0.8f};
    styles.drevane.inflateRing.outline.hovered = {1, 0, 0.2f, 1};
    styles.intensityRing.size = 90;
    styles.meshCage.faceHighlighted.w = 0.2f;
    const TiXmlDocument file = QelWriteControlStyles(styles);
    const QelControlStyles read = QelReadControlStyles(&file);
    EXPECT_FLOAT_EQ(read.spotLight.skirt.z, 0.6f);
    EXPECT_FLOAT_EQ(read.drevane.inflateRing.outline.hovered.z, 0.2f);
    EXPECT_FLOAT_EQ(read.intensityRing.size, 90);
    EXPECT_NEAR(read.meshCage.faceHighlighted.w, 0.36f, 1e-5f); // files ask for less than is drawn
}

TEST(ControlStyles, PassOverCommentsBetweenLights) {
    const QelControlStyles styles = Read(R"(<ground_plane/>
        <print_preview_lights>
            <light AngleY="90" R="255" ShadowSoftness="0.5" CastsShadow="1"/>
            <!-- from the other side -->
            <light AngleY="-90" Brightness="0.5"/>
        </print_preview_lights>)");
    const std::vector<QelLight>& lights = styles.groundPlane.printPreviewLights;
    ASSERT_EQ(lights.size(), 2u);
    EXPECT_STREQ(lights[1].name, "Infinite Light 2");
    EXPECT_EQ(lights[0].color.x, 1);
    EXPECT_FLOAT_EQ(lights[0].color.y, 1 / 255.0f);
    EXPECT_EQ(lights[0].softness, 5);
    EXPECT_EQ(lights[0].isOn, 1);
    EXPECT_NEAR(lights[0].target.x, -lights[1].target.x, 1e-6f);
    EXPECT_TRUE(Read("<print_preview_lights><light/></print_preview_lights>")
                    .groundPlane.printPreviewLights.empty());
}

} // namespace
