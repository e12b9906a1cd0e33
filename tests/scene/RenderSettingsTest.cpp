/*
 * Checks the block of render settings: its defaults, the presets chosen by a mode number,
 * comparison, blending, style names and the two blocks shared by the process. The tests start from
 * default settings, change a few fields and look at what a function takes over or ignores. The
 * volume style plays a special part, because it decides whether the transfer tables count.
 */
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "scene/settings/QelSettingsBlocks.h"

namespace {

// Kept on the heap because the transfer tables make the block large: at least four tables of 4097
// entries.
std::unique_ptr<QelRenderSettings> Defaults() {
    auto settings = std::make_unique<QelRenderSettings>();
    QelInitRenderSettings(settings.get());
    return settings;
}

TEST(RenderSettings, DefaultsDrawSmoothFacesOnly) {
    const auto settings = Defaults();
    EXPECT_TRUE(settings->render_faces && settings->render_shadows);
    EXPECT_EQ(settings->face_style, k3DStyleSmooth);
    EXPECT_FALSE(settings->render_edges || settings->render_points || settings->renderVolume ||
                 settings->stereoEnabled);
    EXPECT_EQ(settings->transferTables[0][0], 0);
    // The table is a straight ramp up to 32759 at index 4096. Halfway lies 16379.5, which is cut
    // to 16379.
    EXPECT_EQ(settings->transferTables[1][2048], 16379);
    EXPECT_EQ(settings->transferTables[3][4096], 32759);
}

TEST(RenderSettings, PresetsSwitchOnWhatTheyDraw) {
    struct Case {
        int mode;
        uint64_t faces, edges, points, volume; // 0: off
        int projection;
    };
    const Case cases[] = {
        {-1, 0, 0, 0, 0, 0},
        {3, k3DStyleBoundingBox, k3DStyleBoundingBox, 0, 0, 0},
        {12, k3DStyleConstant, 0x1000, 0, 0, 0},
        {16, 0, 0, k3DStyleFlat, 0, 0},
        {22, 0, 0, 0, k3DStyleVolumeMIP, 0},
        {28, k3DStyleNormals, 0, 0, 0, QEL_PROJECT_UV},
        {33, k3DStyleSmooth, 0, 0, 0, QEL_PROJECT_REVERSE_TEXTURE},
        {34, 0, 0, 0, 0, 0},
    };
    // One block serves all the cases, so a preset must also switch off what the one before it left
    // on. Mode 34 after 33 shows this.
    auto settings = std::make_unique<QelRenderSettings>();
    for (const Case& c : cases) {
        SCOPED_TRACE(c.mode);
        QelInitRenderSettingsForMode(c.mode, settings.get());
        // A style counts only while its switch is on, so a leftover style behind a closed switch
        // does no harm.
        EXPECT_EQ(settings->render_faces ? settings->face_style : 0, c.faces);
        EXPECT_EQ(settings->render_edges ? settings->edge_style : 0, c.edges);
        EXPECT_EQ(settings->render_points ? settings->point_style : 0, c.points);
        EXPECT_EQ(settings->renderVolume ? settings->volume_style : 0, c.volume);
        EXPECT_EQ(settings->projection, c.projection);
    }
}

TEST(RenderSettings, ComparisonSkipsTheProjectionAndUnusedTransferTables) {
    const auto a = Defaults(), b = Defaults();
    b->projection = QEL_PROJECT_UV;
    b->transferTables[2][7] = 1;
    // Small enough to fall within the tolerance of the comparison.
    b->lineWidth += 5e-7f;
    EXPECT_TRUE(QelRenderSettingsEqual(*a, *b));

    // Now the tables count. The style alone decides this, for renderVolume is still off in both.
    a->volume_style = b->volume_style = k3DStyleVolumeTransferFunction;
    EXPECT_FALSE(QelRenderSettingsEqual(*a, *b));
    b->transferTables[2][7] = a->transferTables[2][7];
    EXPECT_TRUE(QelRenderSettingsEqual(*a, *b));

    // Counts although stereo is off in both.
    b->sideBySideGap = 1;
    EXPECT_FALSE(QelRenderSettingsEqual(*a, *b));
}

TEST(RenderSettings, BlendingTakesStylesFromTheFirst) {
    const auto a = Defaults(), b = Defaults();
    a->render_edges = 1;
    b->edgeColor = {1, 0.5f, 0};
    b->stereoViewIndex = 7;
    b->face_style = k3DStyleFlat;
    b->transferTables[0][0] = 1000;
    b->volume_style = k3DStyleVolumeTransferFunction;

    const QelRenderSettings blended = QelInterpolateRenderSettings(*a, *b, 0.5);
    EXPECT_EQ(blended.edgeColor.x, 0.5f);
    EXPECT_EQ(blended.edgeColor.y, 0.25f);
    // Halfway between 0 and 7 is 3.5, and whole numbers are cut, not rounded.
    EXPECT_EQ(blended.stereoViewIndex, 3);
    EXPECT_EQ(blended.face_style, k3DStyleSmooth);
    EXPECT_EQ(blended.render_edges, 1);
    // The style of the second block is not enough to have the tables blended; the first keeps its
    // own.
    EXPECT_EQ(blended.transferTables[0][0], 0);

    a->volume_style = k3DStyleVolumeTransferFunction;
    EXPECT_EQ(QelInterpolateRenderSettings(*a, *b, 0.5).transferTables[0][0], 500);
}

TEST(RenderSettings, StyleNames) {
    EXPECT_EQ(QelGetRenderStyleName(k3DStyleSketched), "k3DStyleSketched");
    // The name is spelled with a small t, unlike the constant, which matters to whoever compares
    // the text.
    EXPECT_EQ(QelGetRenderStyleName(k3DStyleRayTraced), "k3DStyleRaytraced");
    EXPECT_EQ(QelGetRenderStyleName(k3DStyleConstant), "k3DStyleUnknown - 0x1");
    // Only the lower 32 bits are printed, and here they are 0.
    EXPECT_EQ(QelGetRenderStyleName(0x300000000), "k3DStyleUnknown - 0x0");
}

TEST(RenderSettings, ProcessBlocksKeepWhatWasSet) {
    // Both blocks are looked at before the empty one is replaced below, which lasts beyond this
    // test.
    EXPECT_EQ(QelGetDefaultRenderSettings()->render_faces, 1);
    EXPECT_EQ(QelGetEmptyRenderSettings()->render_faces, 0);
    const auto settings = Defaults();
    settings->qualityFactor = 7;
    QelRenderSettingsClampQualityFactor(settings.get());
    EXPECT_EQ(settings->qualityFactor, 5u);
    QelSetEmptyRenderSettings(*settings);
    EXPECT_EQ(QelGetEmptyRenderSettings()->qualityFactor, 5u);
    EXPECT_EQ(QelGetDefaultRenderSettings()->qualityFactor, 1u);
}

} // namespace
