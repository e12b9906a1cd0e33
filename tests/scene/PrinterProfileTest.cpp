/*
 * Feeds small XML texts to the printer profile reader and checks the settings it leaves behind. A
 * test writes its text to a temporary file, has it read into the settings of the fixture and
 * compares fields, often after a second read that must not inherit from the first. Lengths given
 * in millimetres are mostly expected in microns, so 0.35 becomes 350. When a test ends, the
 * fixture resets the profile and then expects no memory block to be left, which also covers the
 * reads that fail or throw.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "HostMemory.h"
#include "records/print/QelPrintMaterial.h"
#include "scene/print/QelPrintDefaults.h"
#include "scene/print/QelPrintJob.h"
#include "scene/print/QelPrinterProfile.h"
#include "tests/base/LogCapture.h"

namespace {

constexpr const char* kNoMaterials = "<Materials/>";

class PrinterProfileTest : public testing::Test {
protected:
    PrinterProfileTest() { QelInitPrintSettings(&fSettings); }
    ~PrinterProfileTest() override {
        // The reset has to come before the count below, since it gives back the materials that the
        // last read allocated.
        QelInitPrinterProfile(&fSettings);
        std::filesystem::remove(fPath);
        EXPECT_EQ(fMemory.BlocksOut(), 0u);
    }

    bool ReadText(const std::string& text) {
        // The stream is a temporary, so it is flushed and closed at the end of this statement,
        // before the reader opens the file.
        std::ofstream(fPath) << text;
        return QelReadPrinterProfile(fPath.c_str(), &fSettings);
    }

    // `printer` are the children of the element "Printer", `rest` is what follows it.
    bool Read(const std::string& printer, const std::string& rest = "") {
        return ReadText("<?xml version=\"1.0\"?><Printer>" + printer + "</Printer>" + rest);
    }

    // The list item is dereferenced unchecked, so the index must be below materialCount.
    const QelPrintMaterial& Material(int index) {
        return *QelGetListItem(index, fSettings.Materials);
    }

    // Declared first and so destroyed last: the other members come and go while it is in place.
    HostMemory fMemory;
    // The process number keeps test processes that run side by side from overwriting each other's
    // file.
    const std::filesystem::path fPath =
        std::filesystem::temp_directory_path() / ("printer" + std::to_string(getpid()) + ".xml");
    QelPrintSettings fSettings;
};

TEST_F(PrinterProfileTest, FillsTheProfileAndKeepsTheJob) {
    // Set before the read to show that a field belonging to the job survives the filling of the
    // profile.
    strcpy(fSettings.Printer, "job");
    ASSERT_TRUE(Read(R"(
        <Version value="3"/> <PrintLocation value="USB"/> <PrintVolume X="200" Y="100" Z="150.5"/>
        <PrinterHeads value="2"/> <PreferredFileFormat value="x3g"/> <SwappedYZ flag="1"/>
        <RaftColor R="0.5" G="0.25" B="1"/> <PrinterType value="FDM"/> <RealShapeOffset value="0.35"/>
        <MoveStepsPerMM X="1.5" Y="2" Z="-3"/> <GCODE_DisableMotorsCommandId value="18"/>
        <PrinterHeadOffset id="1" X="32.5" Y="-1"/> <PrinterHeadOffset X="7"/>
        <PrinterHeadOffset id="6" X="7"/>
        <Supports><MinSupportSize value="2"/><TopConnectorSize value="0.7"/>
            <TopConnectorShape value="L_Shape"/>
            <ExtraSlopeData><MinSlope value="50"/></ExtraSlopeData>
            <ExtraSlopeData><MinSlope value="60"/></ExtraSlopeData></Supports>)"));
    EXPECT_EQ(fSettings.Version, 3);
    EXPECT_STREQ(fSettings.PrintLocation, "USB");
    EXPECT_EQ(fSettings.PrintVolume.z, 150.5f);
    // The volume is kept twice, as given in PrintVolume and times 1000 here: 150.5 becomes 150500.
    EXPECT_EQ(fSettings.printVolumeMicrons[2], 150500);
    EXPECT_EQ(fSettings.MaxCoordinates[2], 150500);
    EXPECT_EQ(fSettings.PrinterHeads, 2);
    EXPECT_EQ(fSettings.printerHeadCount, 2u);
    EXPECT_STREQ(fSettings.PreferredFileFormat, "x3g");
    EXPECT_EQ(fSettings.SwappedYZ, 1);
    EXPECT_EQ(fSettings.RaftColor.y, 0.25f);
    EXPECT_EQ(fSettings.PrinterType, 0);
    EXPECT_EQ(fSettings.RealShapeOffset, 350);
    // Steps per millimetre are a ratio, so they are not scaled, and a negative value passes
    // unchanged.
    EXPECT_EQ(fSettings.MoveStepsPerMM[2], -3);
    EXPECT_EQ(fSettings.GCODE_DisableMotorsCommandId, 18);
    // The offset without an id must not land on head 0, and neither of the two stray offsets may
    // disturb head 1.
    EXPECT_EQ(fSettings.PrinterHeadOffset[0][0], 0);
    EXPECT_EQ(fSettings.PrinterHeadOffset[1][0], 32500);
    EXPECT_EQ(fSettings.PrinterHeadOffset[1][1], -1000);
    EXPECT_EQ(fSettings.Supports.minimumSupportWidth, 2000);
    EXPECT_EQ(fSettings.Supports.SolitaryTopConnectorSize, 700);
    EXPECT_EQ(fSettings.Supports.TopConnectorShape, 1);
    // The text has no SlopeData element, so 30 is the value that stands without one.
    // ExtraSlopeData occurs twice, and the later 60 replaces the 50.
    EXPECT_EQ(fSettings.Supports.SlopeData.MinSlope, 30);
    EXPECT_EQ(fSettings.Supports.ExtraSlopeData.MinSlope, 60);
    EXPECT_EQ(fSettings.MaxTriangleCount, 950000u);
    EXPECT_STREQ(fSettings.Printer, "job");
    EXPECT_EQ(fSettings.Materials, nullptr);

    // The spelling counts: "FDM" gave 0 above, while "Fdm" gives 1.
    ASSERT_TRUE(Read("<PrinterType value=\"Fdm\"/>"));
    EXPECT_EQ(fSettings.PrinterType, 1);
    EXPECT_EQ(fSettings.NozzleThickness, 350);
}

TEST_F(PrinterProfileTest, RefusesWhatIsNoProfile) {
    EXPECT_FALSE(QelReadPrinterProfile(nullptr, &fSettings));
    EXPECT_FALSE(QelReadPrinterProfile("/does/not/exist.xml", &fSettings));
    // On Linux a directory can be opened for reading and fails at the first read, so a check of
    // the open call alone would not refuse it.
    EXPECT_FALSE(QelReadPrinterProfile("/tmp", &fSettings));
    // Empty, not XML, cut off in the middle of a tag, and well formed but with the wrong root
    // element.
    for (const char* text : {"", "no xml", "<Printer><Version", "<Plotter/>"})
        EXPECT_FALSE(ReadText(text)) << text;
}

TEST_F(PrinterProfileTest, QualitiesInheritFromTheBetterOne) {
    // Index 0 is high, 1 medium and 2 low. Low stands first in the text and still inherits from
    // high, so the order of the elements must not matter. "High" with a capital is no known
    // quality, and its 9 shells must not show up.
    ASSERT_TRUE(Read(R"(<NozzleThickness value="0.4"/>
        <Quality value="low"><StartSlice value="5"/><EndSlice value="40"/></Quality>
        <Quality value="High"><ExtraShells value="9"/></Quality>
        <Quality value="high"><OutlineFeedrate value="900"/><RaftFill value="0.5"/>
            <ExtraPerimeters value="4"/><ExtraShells value="3"/>
            <LatticeFillPattern value="Cross"/>
            <FanDisabledForFirstLayers value="2"/>
            <FanDisabledForFirstLayers value="7" fanId="3"/></Quality>)"));
    const QelPrintQualityMotion& high = fSettings.qualityMotion[0];
    // Not set in the quality itself: the width follows the nozzle, 0.4 becoming 400.
    EXPECT_EQ(high.ExtrusionWidth, 400);
    // One OutlineFeedrate of 900 supplies this rate and that of the first raft layer, both times
    // 1000. RaftFill likewise passes to the first layer.
    EXPECT_EQ(high.InteriorOutlineFeedrate, 900000);
    EXPECT_EQ(high.RaftFirstLayerFeedrate, 900000);
    EXPECT_EQ(high.RaftFirstLayerFill, 0.5f);
    // Without a fanId the value goes to fan 0.
    EXPECT_EQ(high.FanDisabledForFirstLayers[0], 2u);
    EXPECT_EQ(high.FanDisabledForFirstLayers[3], 7u);
    // ExtraPerimeters and ExtraShells end in the same field, where the 3 read later does not
    // replace the 4.
    EXPECT_EQ(fSettings.qualityMesh[0].ExtraShells, 4u);
    // Medium is missing from the text, so it must equal high byte for byte, padding included.
    EXPECT_EQ(memcmp(&fSettings.qualityMotion[1], &high, sizeof high), 0);
    EXPECT_EQ(fSettings.qualityMesh[2].LatticeFillPattern, 2);
    EXPECT_EQ(fSettings.qualityMotion[2].ExtrusionWidth, 400);
    EXPECT_EQ(fSettings.qualityMotion[2].StartSlice, 5);
    EXPECT_EQ(fSettings.qualityMotion[2].EndSlice, 40);

    ASSERT_TRUE(Read("<Quality value=\"medium\"><RaftLayers value=\"8\"/></Quality>"));
    EXPECT_EQ(fSettings.qualityMotion[0].RaftLayers, 3u);
    // Low takes the 8 from medium, its nearest better quality, and not the 3 of high.
    EXPECT_EQ(fSettings.qualityMotion[2].RaftLayers, 8u);
}

TEST_F(PrinterProfileTest, TakesOnlyUsableThumbnails) {
    const auto thumbnail = [](int width, const std::string& name) {
        return "<Thumbnail Width=\"" + std::to_string(width) + "\" Height=\"1\" Filename=\"" +
               name + "\"/>";
    };
    // A width of 4096 is refused and 4095 accepted. The suffix may be in capitals, a GIF is
    // refused, and so is a name of 63 characters, 59 plus ".png". A bare ".png" is enough of a
    // name.
    ASSERT_TRUE(Read("<Thumbnails>" + thumbnail(4096, "a.png") + thumbnail(4095, "b.PNG") +
                     thumbnail(1, "c.gif") + thumbnail(1, std::string(59, 'd') + ".png") +
                     thumbnail(1, ".png") + "</Thumbnails>"));
    EXPECT_EQ(fSettings.thumbnailCount, 2);
    EXPECT_STREQ(fSettings.Thumbnails[0].Filename, "b.PNG");
    EXPECT_STREQ(fSettings.Thumbnails[1].Filename, ".png");

    std::string many;
    // One more than the 16 that are kept; the surplus is dropped and the read still succeeds.
    for (int i = 0; i < 17; ++i)
        many += thumbnail(1, "x.jpg");
    ASSERT_TRUE(Read("<Thumbnails>" + many + "</Thumbnails>"));
    EXPECT_EQ(fSettings.thumbnailCount, 16);
}

TEST_F(PrinterProfileTest, NeedsIdentifiersForUSB) {
    const std::string supported = "<PrinterSupportsUSB flag=\"1\"/>";
    const std::string rates = "<BaudRates><R value=\"9600\"/><R/><R value=\"115200\"/></BaudRates>";
    ASSERT_TRUE(
        Read(supported + rates +
                 "<USBIDs><Id VID=\"23c\" PID=\"0001\"/><Id VID=\"23c1\" PID=\"b017\"/></USBIDs>",
             kNoMaterials));
    EXPECT_EQ(fSettings.PrinterSupportsUSB, 1);
    // The VID "23c" has three digits instead of four, so its entry is skipped, and the next one
    // takes index 0 without leaving a gap. The baud rate without a value is skipped in the same
    // way.
    EXPECT_EQ(fSettings.usbIDCount, 1u);
    EXPECT_STREQ(fSettings.USBIDs[0].PID, "b017");
    EXPECT_EQ(fSettings.baudRateCount, 2u);
    EXPECT_EQ(fSettings.BaudRates[1], 115200u);

    LogCapture log;
    // The flag asks for USB but no identifier follows. The one from the first read must be gone by
    // now, or the flag would stay on. The read itself succeeds and leaves a message in the log.
    ASSERT_TRUE(Read(supported, kNoMaterials));
    EXPECT_EQ(fSettings.PrinterSupportsUSB, 0);
    EXPECT_TRUE(log.Contains("BAD PROFILE, PRINTER WILL NOT SUPPORT USB"));
}

TEST_F(PrinterProfileTest, ListsTheNamedMaterials) {
    ASSERT_TRUE(Read("", R"(<Materials> <!-- a remark --> <Material/>
        <Material name="White"><MaterialType value="ABS"/><Diffuse R="1" G="0.5" B="0"/>
            <Opacity value="0.25"/><Bump value="3"/><ToolChangeFeedrate value="2"/>
            <PreviewVolumeNoiseDisplay><NoiseOn flag="1"/><NoiseMagnitude value="0.5"/>
            </PreviewVolumeNoiseDisplay>
            <MinimumWallThicknessFeatureSize value="3"/>
            <MinimumWallThickness value="-1"/>
            <MinimumWallThickness value="0.7" featureSize="9" minXYZSize="2.5"/>
            <MinimumWallThickness/> <MinimumWallThickness/> <MinimumWallThickness/></Material>
        <Material name="Black"><MaterialType value="abs"/></Material> </Materials>)"));
    // The remark and the material without a name do not count.
    ASSERT_EQ(fSettings.materialCount, 2u);
    const QelPrintMaterial& white = Material(0);
    EXPECT_STREQ(white.name, "White");
    EXPECT_EQ(white.MaterialType, 1);
    EXPECT_EQ(white.material.diffuse.y, 0.5f);
    // The text gives opacity, the material stores its complement: 1 - 0.25.
    EXPECT_EQ(white.material.transparency, 0.75f);
    EXPECT_EQ(white.material.maps[QelBumpMap].strength, 3);
    EXPECT_EQ(white.ToolChangeFeedrate, 2000);
    EXPECT_EQ(white.PreviewVolumeNoiseDisplay.NoiseOn, 1);
    EXPECT_EQ(white.PreviewVolumeNoiseDisplay.NoiseMagnitude, 0.5f);
    // Five thickness elements are given and four are kept.
    EXPECT_EQ(white.wallThicknessCount, 4u);
    // The negative thickness becomes 0. The element has no featureSize of its own, so it takes the
    // 3 of MinimumWallThicknessFeatureSize, as 3000.
    EXPECT_EQ(white.MinimumWallThickness[0].thickness, 0);
    EXPECT_EQ(white.MinimumWallThickness[0].featureSize, 3000);
    EXPECT_EQ(white.MinimumWallThickness[1].thickness, 700);
    EXPECT_EQ(white.MinimumWallThickness[1].featureSize, 9000);
    // Unlike thickness and feature size, this one is not turned into microns.
    EXPECT_EQ(white.MinimumWallThickness[1].smallestSize, 2.5f);

    const QelPrintMaterial& black = Material(1);
    // "abs" is not taken for "ABS", which gave 1. The other values show that nothing of White
    // carries over to Black.
    EXPECT_EQ(black.MaterialType, 2);
    EXPECT_EQ(black.HeadTemperature, 215);
    EXPECT_EQ(black.ToolChangeFeedrate, -1);
    EXPECT_EQ(black.material.transparency, 0);
    EXPECT_STREQ(black.PriceSuffix, " USD");
}

TEST_F(PrinterProfileTest, KeepsTheMaterialsReadBeforeMemoryRanOut) {
    // One allocation succeeds and the second fails. The read reports failure, but the first
    // material stays in the list with a matching count. The tag name M shows that the children of
    // Materials may be called anything.
    fMemory.FailAfter(1);
    EXPECT_FALSE(Read("", "<Materials><M name=\"a\"/><M name=\"b\"/></Materials>"));
    EXPECT_EQ(fSettings.materialCount, 1u);
    EXPECT_STREQ(Material(0).name, "a");
}

TEST_F(PrinterProfileTest, LevelsThePlatformAtRivets) {
    const std::string rivets =
        "<Rivets><R X=\"0\" Y=\"0\"/><R X=\"1\" Y=\"0\"/><R X=\"0.5\" Y=\"1\"/></Rivets>";
    const auto read = [&](const std::string& leveling) {
        return Read("", std::string(kNoMaterials) + "<PrintPlateLeveling>" + leveling +
                            "</PrintPlateLeveling>");
    };
    // The reference stays good across the reads, since they refill the same settings.
    const QelPrintPlateLeveling& leveling = fSettings.PrintPlateLeveling;

    ASSERT_TRUE(read(rivets + "<Checkpoints/>"));
    EXPECT_EQ(leveling.rivetCount, 3);
    // An empty Checkpoints element makes each rivet its own checkpoint.
    EXPECT_EQ(leveling.checkpointCount, 3);
    EXPECT_EQ(leveling.Checkpoints[2].y, 1);
    EXPECT_EQ(leveling.Checkpoints[2].controlRivet, 2);
    EXPECT_EQ(leveling.NormalizedHomePosition.x, 1);

    ASSERT_TRUE(read(rivets + R"(<Checkpoints><C X="0.9" Y="0.1" ControlRivet="5"/>
        <C X="0.9" Y="0.1" ControlRivet="100"/><C X="2"/><C ControlRivet="2" DisplayPointIndex="4"/>
        </Checkpoints><NormalizedHomePosition X="0.5" Y="2" Z="1" DisplayPointIndex="6"/>)"));
    // The checkpoint at X 2 lies outside the plate's range of 0 to 1 and is dropped without an
    // error.
    ASSERT_EQ(leveling.checkpointCount, 3);
    // There is no rivet 5, so the nearest takes over: rivet 1 at (1, 0) is about 0.14 away from
    // (0.9, 0.1).
    EXPECT_EQ(leveling.Checkpoints[0].controlRivet, 1);
    EXPECT_EQ(leveling.Checkpoints[0].displayPointIndex, -1);
    // 100 is kept as it is, although there are just three rivets.
    EXPECT_EQ(leveling.Checkpoints[1].controlRivet, 100);
    EXPECT_EQ(leveling.Checkpoints[2].controlRivet, 2);
    EXPECT_EQ(leveling.Checkpoints[2].displayPointIndex, 4);
    // The home position may lie outside 0 to 1, unlike a checkpoint.
    EXPECT_EQ(leveling.NormalizedHomePosition.y, 2);
    EXPECT_EQ(leveling.homeDisplayPointIndex, 6);

    ASSERT_TRUE(read(""));
    EXPECT_EQ(leveling.rivetCount, 0);
}

TEST_F(PrinterProfileTest, ThrowsOnSenselessLevelingPoints) {
    // A rivet out of range throws, where a checkpoint would be dropped. Rivets without any child
    // gives 2, but a remark inside already counts as a child and leads to 3.
    const struct {
        const char* leveling;
        int code;
    } cases[] = {
        {"<Rivets><R X=\"1.5\"/></Rivets>", 1},
        {"<Rivets/>", 2},
        {"<Rivets><!-- left --></Rivets>", 3},
        {"<Rivets><R/></Rivets>", 3},
        {"<Rivets><R/></Rivets><Checkpoints><C Y=\"99\" ControlRivet=\"7\"/></Checkpoints>", 3},
    };
    for (const auto& c : cases) {
        // No case expects 0, so a read that does not throw fails the comparison below.
        int code = 0;
        try {
            Read("", std::string(kNoMaterials) + "<PrintPlateLeveling>" + c.leveling +
                         "</PrintPlateLeveling>");
        } catch (int thrown) {
            code = thrown;
        }
        EXPECT_EQ(code, c.code) << c.leveling;
    }
}

} // namespace
