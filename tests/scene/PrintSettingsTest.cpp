#include <gtest/gtest.h>

#include <cstring>
#include <memory>

#include "records/print/QelPrintMaterial.h"
#include "scene/print/QelPrintDefaults.h"
#include "scene/print/QelPrintFields.h"
#include "scene/print/QelPrintGeometry.h"
#include "scene/print/QelPrintJob.h"
#include "tests/base/LogCapture.h"

namespace {

class PrintSettingsTest : public testing::Test {
protected:
    PrintSettingsTest() { QelInitPrintSettings(&fSettings); }

    QelPrintSettings fSettings;
};

TEST_F(PrintSettingsTest, StartWithAPrinterAndNoJob) {
    EXPECT_EQ(fSettings.PrintVolume.z, 133);
    EXPECT_STREQ(fSettings.PreferredFileFormat, "stl");
    EXPECT_STREQ(fSettings.PrintLocation, "File");
    EXPECT_EQ(fSettings.MaxTriangleCount, 950000u);
    EXPECT_EQ(fSettings.RealShapeOffset, 175);
    EXPECT_EQ(fSettings.qualityMesh[2].MeshRepairResolution, 7u);
    EXPECT_EQ(fSettings.qualityMotion[2].EndSlice, -1);
    EXPECT_EQ(fSettings.Supports.ExtraSlopeData.MinSlope, 30);
    EXPECT_EQ(fSettings.Materials, nullptr);
    EXPECT_TRUE(QelPrintJobIsEmpty(u"job.xml", fSettings));
    EXPECT_EQ(fSettings.printQuality, 1);
    EXPECT_EQ(fSettings.selectedMaterials[0], 0);
    EXPECT_EQ(fSettings.selectedMaterials[255], -1);
    EXPECT_EQ(fSettings.nozzlePerColor[255], 255);
    EXPECT_EQ(fSettings.toolMaterialIndices[2], -1);
}

TEST_F(PrintSettingsTest, CopyOfTheProfileKeepsTheJob) {
    QelPrintSettings other;
    QelInitPrintSettings(&other);
    strcpy(other.Printer, "other");
    other.NozzleThickness = 400;
    other.SwappedYZ = 1;
    strcpy(fSettings.Printer, "mine");
    QelCopyPrinterProfile(&fSettings, other);
    EXPECT_EQ(fSettings.NozzleThickness, 400);
    EXPECT_EQ(fSettings.SwappedYZ, 0);
    EXPECT_STREQ(fSettings.Printer, "mine");
}

TEST_F(PrintSettingsTest, RepairVoxelsFollowQualityAndModel) {
    struct Case {
        float modelSize;
        int quality;
        float voxel;
        const char* report;
    };
    const Case cases[] = {
        {133, 0, 0.2857422f, nullptr},
        {133, 1, 0.2857422f, nullptr},
        {133, 2, 0.3f, nullptr},
        {1, 1, 0.125f, nullptr},
        {133, 3, 1, "Invalid 3D Print quality index! "},
        {133, -1, 1, "Invalid 3D Print quality index! "},
    };
    for (const Case& c : cases) {
        LogCapture log;
        fSettings.modelSize.x = c.modelSize;
        EXPECT_FLOAT_EQ(QelPrintSettingsGetRepairVoxelSize(fSettings, c.quality), c.voxel);
        EXPECT_TRUE(c.report ? log.Contains(c.report) : log.IsEmpty());
    }
    LogCapture log;
    fSettings.modelSize.x = 0;
    fSettings.qualityMesh[0].MinMeshRepairResolution = 5;
    EXPECT_EQ(QelPrintSettingsGetRepairVoxelSize(fSettings, 0), 1);
    EXPECT_TRUE(log.Contains("Division by Zero"));
}

TEST_F(PrintSettingsTest, LengthsBecomeWholeMicrometres) {
    const struct {
        float millimetres;
        int32_t microns;
    } cases[] = {{0.35f, 350}, {-0.0019f, -1}, {2.0e6f, 2000000000}};
    for (const auto& c : cases) {
        EXPECT_EQ(QelMMToMicrons(c.millimetres), c.microns);
        EXPECT_EQ(QelMMToMicronsWide(c.millimetres), c.microns);
    }
    // 2^32 micrometres and 1024 more.
    EXPECT_EQ(QelMMToMicronsWide(4294968.32f), 1024);

    TiXmlDocument document;
    document.Parse("<P><L value='0.35'/><Q X='1' Y='0.35' Z='-2'/><Bad/></P>");
    int32_t length = 7, x, y, z;
    EXPECT_TRUE(QelXMLReadMicronsWide(document.RootElement(), "L", &length));
    EXPECT_EQ(length, 350);
    EXPECT_FALSE(QelXMLReadMicronsWide(document.RootElement(), "Bad", &length));
    EXPECT_EQ(length, 350);
    EXPECT_TRUE(QelXMLReadPointMicronsWide(document.RootElement(), "Q", &x, &y, &z));
    EXPECT_EQ(x, 1000);
    EXPECT_EQ(y, 350);
    EXPECT_EQ(z, -2000);
}

TEST_F(PrintSettingsTest, SmallModelsAreMeasuredInNozzlesOrWalls) {
    const auto isTooSmall = [this](float size, float scale) {
        const QelBoundingBox9 box = {0, size, 0, 0, 1, 0, 0, 1, 0};
        return QelPrintSettingsIsModelTooSmall(box, scale, fSettings);
    };
    EXPECT_TRUE(isTooSmall(3, 1));
    EXPECT_FALSE(isTooSmall(4, 1));
    EXPECT_TRUE(isTooSmall(4, 0.5f));

    fSettings.PrinterType = 1;
    EXPECT_FALSE(isTooSmall(0.01f, 1));
    const auto first = std::make_unique<QelPrintMaterial>();
    const auto second = std::make_unique<QelPrintMaterial>();
    first->next = second.get();
    fSettings.Materials = first.get();
    second->wallThicknessCount = 1;
    second->MinimumWallThickness[0].thickness = 2000;
    EXPECT_FALSE(isTooSmall(9, 1)) << "no colour uses the second material";
    fSettings.selectedMaterials[7] = 1;
    EXPECT_TRUE(isTooSmall(9, 1));
    EXPECT_FALSE(isTooSmall(11, 1));

    EXPECT_EQ(QelGetListItem(1, first.get()), second.get());
    EXPECT_EQ(QelGetListItem(2, first.get()), nullptr);
}

TEST_F(PrintSettingsTest, VolumeFollowsTheUpAxis) {
    fSettings.PrintVolume = {200, 100, 150};
    const float heights[][2] = {{150, 100}, {100, 150}, {100, 150}};
    for (uint32_t upAxis = 0; upAxis < 3; ++upAxis) {
        LogCapture log;
        const QelVector3 volume = QelPrintSettingsGetVolumeForUpAxis(fSettings, upAxis);
        EXPECT_EQ(volume.x, 200);
        EXPECT_EQ(volume.y, heights[upAxis][0]);
        EXPECT_EQ(volume.z, heights[upAxis][1]);
        EXPECT_EQ(log.Contains("The scene has an unknown up axis"), upAxis == 2);
    }
}

} // namespace
