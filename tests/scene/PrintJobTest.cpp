#include <gtest/gtest.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <memory>
#include <sstream>

#include "records/print/QelPrintMaterial.h"
#include "scene/print/QelPrintDefaults.h"
#include "scene/print/QelPrintJob.h"

namespace {

class PrintJobTest : public testing::Test {
protected:
    PrintJobTest() {
        QelInitPrintSettings(&fSettings);
        strcpy(fSettings.Printer, "Replica <2>");
        strcpy(fSettings.PrintTo, "USB");
        strcpy(fFirst->name, "A");
        strcpy(fSecond->name, "B");
        fFirst->NeedsRaft = 1;
        fFirst->next = fSecond.get();
        fSettings.Materials = fFirst.get();
        fSettings.selectedMaterials[1] = 1;
    }
    ~PrintJobTest() override { std::filesystem::remove(fPath); }

    std::string Written() const {
        std::stringstream text;
        text << std::ifstream(fPath).rdbuf();
        return text.str();
    }

    const std::filesystem::path fPath =
        std::filesystem::temp_directory_path() / ("j\u00f6b" + std::to_string(getpid()) + ".xml");
    QelPrintSettings fSettings;
    const std::unique_ptr<QelPrintMaterial> fFirst = std::make_unique<QelPrintMaterial>();
    const std::unique_ptr<QelPrintMaterial> fSecond = std::make_unique<QelPrintMaterial>();
};

TEST_F(PrintJobTest, WritesMaterialsAndNozzlesOfTheColorsInUse) {
    EXPECT_FALSE(QelWritePrintJob(fPath.u16string().c_str(), fSettings, "model.x3g"));
    EXPECT_EQ(Written(), R"(<?xml version="1.0" ?>
<PrintJob>
    <Version value="1" />
    <!-- 3D Printed by Quillmere KT -->
    <PrintTo value="USB" />
    <Printer value="Replica &lt;2&gt;" />
    <ScaffoldingNozzle value="0" />
    <RaftNozzle value="0" />
    <SelectedMaterials value="2">A,B</SelectedMaterials>
    <Scaffolding value="0" />
    <Raft value="1" />
    <HeatedPlate value="0" />
    <Multitone value="0" />
    <UseBumpMaps value="1" />
    <UseNormalMaps value="1" />
    <OpacityThreshold value="0.5" />
    <SelectedNozzlePerColor value="2">0,1</SelectedNozzlePerColor>
    <FileName>model.x3g</FileName>
    <ShellThickness value="4" />
    <CreateShell value="1" />
</PrintJob>
)");
}

// Many colours with long names, one of them without a terminator and one past the list's end.
TEST_F(PrintJobTest, KeepsLongListsWhole) {
    memset(fSecond->name, 'n', sizeof fSecond->name);
    std::fill(std::begin(fSettings.selectedMaterials), std::end(fSettings.selectedMaterials), 1);
    fSettings.selectedMaterials[255] = 9;
    EXPECT_FALSE(QelWritePrintJob(fPath.u16string().c_str(), fSettings, "m"));
    const std::string text = Written();
    EXPECT_EQ(std::count(text.begin(), text.end(), 'n') / 256, 255);
    EXPECT_NE(text.find(",254,255</SelectedNozzlePerColor>"), std::string::npos);
}

TEST_F(PrintJobTest, TellsWhenNothingWasWritten) {
    EXPECT_TRUE(QelWritePrintJob(nullptr, fSettings, "m"));
    EXPECT_TRUE(QelWritePrintJob(fPath.u16string().c_str(), fSettings, nullptr));
    EXPECT_TRUE(QelWritePrintJob(u"/does/not/exist.xml", fSettings, "m"));
    EXPECT_TRUE(QelWritePrintJob(u"/dev/full", fSettings, "m"));
    fSettings.Printer[0] = '\0';
    EXPECT_TRUE(QelWritePrintJob(fPath.u16string().c_str(), fSettings, "m"));
    EXPECT_FALSE(std::filesystem::exists(fPath));
}

} // namespace
