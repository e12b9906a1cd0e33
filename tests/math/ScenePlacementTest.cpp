#include "math/views/QelScenePlacement.h"

#include <memory>

#include "MatrixChecks.h"
#include "ReportedMessages.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "records/print/QelPrintSettings.h"

namespace {

class ScenePlacement : public ::testing::Test {
protected:
    ScenePlacement() {
        fScene.globalBoundingBox = {0, 10, 0, 2, 6, 0, -5, 5, 0}; // its centres are stale
        fState->initialBoundingBox = {0, 1, 0.5f, 0, 1, 0.5f, 0, 1, 0.5f};
        fState->documentScale.scale = 2;
        fPrint->PrintVolume = {100, 200, 300};
        fPrint->qualityMotion[1].ExtrusionWidth = 400;
        fPrint->qualityMesh[1].LayerThickness = 200;
        fPrint->printQuality = 1;
    }

    QelScene fScene = {};
    const std::unique_ptr<QelRenderState> fState = std::make_unique<QelRenderState>();
    const std::unique_ptr<QelPrintSettings> fPrint = std::make_unique<QelPrintSettings>();
};

} // namespace

TEST_F(ScenePlacement, PutsTheGroundUnderTheScene) {
    QelGroundPlane ground = QelGetGroundPlane(*fState, fScene, false);
    EXPECT_TRUE(Near(ground.point, Point(5, 2, 0)));
    EXPECT_TRUE(Near(ground.normal, Direction(0, 1, 0), 0));

    fScene.upAxis = kQelZUp;
    ground = QelGetGroundPlane(*fState, fScene, true);
    const float diagonal = std::sqrt(100.0f + 16 + 100);
    EXPECT_TRUE(Near(ground.point, Point(5, 4, -5 - 0.002f * diagonal)));
    EXPECT_TRUE(Near(ground.normal, Direction(0, 0, 1), 0));

    fScene.upAxis = kQelYUp;
    fState->currentCameraPosition.position.y = 2;
    EXPECT_TRUE(QelIsCameraBelowGroundPlane(*fState, fScene, false));
    EXPECT_FALSE(QelIsCameraBelowGroundPlane(*fState, fScene, true));
}

TEST_F(ScenePlacement, StandsThePrintersVolumeUnderTheScene) {
    const auto volume = QelComputeBuildVolume(*fState, fScene, *fPrint);
    ASSERT_TRUE(volume);
    // 2 mm for each unit; the printer's z is the scene's y.
    const QelBoundingBox9 expected = {-20, 30, 5, 2, 152, 77, -50, 50, 0};
    EXPECT_TRUE(Near(&volume->box.xMin, &expected.xMin, 9, 1e-4f));
    // The middle of the platform; y is stretched by the line's width over its thickness.
    EXPECT_TRUE(Near(volume->fromPrinter * Point(0, 0, 0), Point(5, 4, 0), 1e-4f));
    EXPECT_TRUE(Near(volume->fromPrinter * Point(50, 300, 100), Point(30, 304, 50), 1e-4f));
}

TEST_F(ScenePlacement, HasNoVolumeForUnusablePrintSettings) {
    ReportedMessages reports;
    for (const int32_t quality : {-1, 3, 0x7FFFFFFF}) {
        fPrint->printQuality = quality;
        const auto volume = QelComputeBuildVolume(*fState, fScene, *fPrint);
        ASSERT_TRUE(volume) << "the box is known all the same";
        EXPECT_TRUE(Near(volume->fromPrinter, QelSSEMatrix::Identity(), 0));
    }
    EXPECT_EQ(reports.Count(), 3);

    fState->documentScale.scale = 0;
    EXPECT_FALSE(QelComputeBuildVolume(*fState, fScene, *fPrint));
    EXPECT_EQ(reports.Count("The document scale is too small for a build volume"), 1);
    fPrint->PrintVolume.z = 0; // the height, y in this scene
    EXPECT_FALSE(QelComputeBuildVolume(*fState, fScene, *fPrint));
    EXPECT_EQ(reports.Count("The print volume has no depth"), 1);
}

TEST_F(ScenePlacement, MapsABoxOntoTheTiltedUnitCube) {
    const QelBoundingBox9 flat = {2, 4, 3, 7, 7, 7, 0, 10, 5};
    const QelSSEMatrix tilt = ToMatrix({0, 0, 0, 3.6f, -3.6f, -3.6f});
    QelSSEMatrix m = QelWorldToNormalizedUnitBBoxMatrix(&flat);
    EXPECT_TRUE(Near(m * Point(4, 7, 5), tilt * Point(1, 0.5f, 0.5f)));

    const double scale = 5;
    m = QelWorldToNormalizedUnitBBoxMatrix(&flat, &scale);
    EXPECT_TRUE(Near(m * Point(4, 7, 5), tilt * Point(1, 0, 2.5f)));
    EXPECT_TRUE(Near(QelWorldToNormalizedUnitBBoxMatrix(nullptr, &scale), tilt, 0));
}
