#include "overlay/widgets/meshes/QelMeshCageWidget.h"

#include <cmath>
#include <string>

#include "math/matrix/QelMatrix.h"
#include "tests/overlay/ControlStage.h"

namespace {

class MeshCageWidget : public ControlStage {
protected:
    Draw Cage(QelCageKind kind = QelCageKind::kFull) const {
        return [this, kind](const QelControlFrame& frame) {
            QelMeshCageWidget(frame, scene->globalBoundingBox, QelSSEMatrix::Identity(), colors,
                              kind)
                .Draw();
        };
    }

    MeshCageWidgetColorScheme colors;
};

TEST_F(MeshCageWidget, LightsWhatIsUnderThePointer) {
    colors.band = {1, 1, 1, 0};
    colors.edge = {0.35f, 0.65f, 1, 1};
    const auto [x, y] = PixelOf(float4(0, 0, 80, 1));
    DrawPicture(Cage());
    Save("cage");
    const auto usual = ColorAt(x, y);
    DrawKeys(Cage());
    SaveKeys("cage_keys");
    view.hoveredControlKey = 81;
    DrawPicture(Cage());
    Save("cage_face");
    EXPECT_GT(ColorAt(x, y)[2] - ColorAt(x, y)[0], usual[2] - usual[0] + 20); // bluer
    view.hoveredControlKey = 92;
    DrawPicture(Cage());
    Save("cage_band");
    view.hoveredControlKey = 0;
    DrawPicture(Cage(QelCageKind::kFlat));
    Save("cage_flat");
}

TEST_F(MeshCageWidget, GivesFlatMeshesSomethingToGrab) {
    scene->globalBoundingBox = {-100, 100, 0, 0, 0, 0, -80, 80, 0};
    LookFrom({0, 0, 400, 0, 0, 0}); // from the side
    DrawKeys(Cage());
    EXPECT_EQ(controls.Array().count, 36u);
    const auto [x, y] = PixelOf(float4(0, 0, 80, 1));
    ASSERT_TRUE(ControlAt(x, y - 8));
    EXPECT_EQ(ControlAt(x, y - 8)->controlID, uint32_t(kQelCageRotation));
}

// Its bands leave room for the face between them.
TEST_F(MeshCageWidget, LetsOneGrabTheFaceOfAThinMesh) {
    scene->globalBoundingBox = {-100, 100, 0, 0, 25, 0, -80, 80, 0};
    LookFrom({0, 12, 400, 0, 0, 0});
    DrawKeys(Cage());
    const auto [x, y] = PixelOf(float4(0, 12.5f, 80, 1));
    EXPECT_EQ(KeyAt(x, y), 81u);
}

// However long the lens.
TEST_F(MeshCageWidget, HidesTheEdgesBehindTheMesh) {
    colors.face = colors.band = {0, 0, 0, 0};
    colors.edge = {1, 0, 0, 1};
    for (const float fieldOfView : {40.0f, 3.0f, 0.5f}) {
        state->fieldOfView = fieldOfView;
        const float distance = 280 / std::tan(fieldOfView / 2 * 0.0174533f);
        const QelSSEMatrix camera = ToMatrix({0, 0, 0, 20, 23, 0});
        const float4 eye = camera * float4(0, 0, distance, 1);
        LookFrom({eye.x, eye.y, eye.z, 20, 23, 0});
        DrawPicture(Cage());
        Save(("cage_lens_" + std::to_string(int(fieldOfView))).c_str());
        // Close to where a hidden edge comes out: the block is grey there.
        const float4 hidden[] = {{76, -60, -80, 1}, {-100, 44, -80, 1}, {-100, -60, 60, 1}};
        for (const float4& point : hidden) {
            const auto [x, y] = PixelOf(point);
            EXPECT_LT(ColorAt(x, y)[0], ColorAt(x, y)[1] + 30) << fieldOfView;
        }
        const auto [x, y] = PixelOf(float4(0, 60, 80, 1));
        EXPECT_GT(ColorAt(x, y)[0], 200) << fieldOfView;
    }
}

} // namespace
