// Hosts may ask for a picture tile by tile.
#include <cstring>

#include "editing/operations/QelGroundPlaneMesh.h"
#include "gl/draw/QelGLDrawTotals.h"
#include "scene/lists/QelRecordList.h"
#include "tests/engine/EngineStage.h"

namespace {

constexpr int kWidth = 300, kHeight = 200;

// Solid and see-through balls on a ground that shows their shadows.
class TiledStage : public EngineStage {
public:
    TiledStage() : EngineStage(kWidth, kHeight) {
        AddMaterial({0.2f, 0.5f, 0.9f}).transparency = 0.6f;
        AddMaterial({0, 0, 0}).isGroundPlaneMaterial = 1;
        for (const float x : {-2.2f, -1.1f, 1.2f, 2.3f})
            AddBall({x, 0.3f * x, 0.8f}, 0.6f, x * x < 2);
        QelSceneComputeBoundingBox(scene);
        QelMesh* plane =
            QelCreateGroundPlaneMesh(scene->globalBoundingBox, scene->upAxis, 16, 2, true);
        QelAppendRecord(&scene->meshList, plane);
        AddNode(QelDLGeometryNode).mesh = plane;
        RenderState().initialBoundingBox = scene->globalBoundingBox;
        LookFrom({0, 1.5f, 8}, {0, 0, 0});
        RenderState().fieldOfView = 40;
        DrawWithGL();
    }

    std::vector<uint8_t> RenderTile(const QelRect& tile) {
        QelDrawBuffer& buffer = record->drawBuffer;
        const int width = tile.right - tile.left;
        std::vector<uint8_t> part(size_t(4 * width) * size_t(tile.bottom - tile.top));
        buffer.allTileRect = {0, 0, kHeight, kWidth};
        buffer.tileRect = tile;
        buffer.rowBytes = 4 * width;
        buffer.pixels = part.data();
        EXPECT_EQ(Render(), QEL_ERROR_NONE);
        return part;
    }

    std::vector<uint8_t> RenderInTiles(int side) {
        std::vector<uint8_t> picture(size_t{4} * kWidth * kHeight);
        for (int top = 0; top < kHeight; top += side)
            for (int left = 0; left < kWidth; left += side) {
                const int right = std::min(left + side, kWidth);
                const int bottom = std::min(top + side, kHeight);
                const std::vector<uint8_t> part = RenderTile({top, left, bottom, right});
                const size_t rowBytes = size_t(4 * (right - left));
                for (int row = top; row < bottom; ++row)
                    std::memcpy(&picture[size_t(4 * (row * kWidth + left))],
                                &part[size_t(row - top) * rowBytes], rowBytes);
            }
        return picture;
    }
};

} // namespace

TEST(Tiles, ShowTogetherWhatTheWholePictureShows) {
    const struct {
        const char* name;
        void (*prepare)(TiledStage&);
    } pictures[] = {
        {"faces", [](TiledStage&) {}},
        {"mirror", [](TiledStage& s) { s.displayList.materials.begin()[2]->reflection = 0.6f; }},
        {"rough mirror",
         [](TiledStage& s) {
             s.displayList.materials.begin()[2]->reflection = 0.9f;
             s.displayList.materials.begin()[2]->roughness = 0.3f;
         }},
        {"mirror with a roughness map",
         [](TiledStage& s) {
             QelMaterial& ground = *s.displayList.materials.begin()[2];
             ground.reflection = 0.9f;
             s.AddMap(&ground, QelRoughnessMap, 64, 64, [](float u, float) {
                 return QelVector4{u < 0.5f ? 1.0f : 0.0f, 0, 0, 1};
             });
             s.RenderState().appData = s.state->appData;
         }},
        {"glass",
         [](TiledStage& s) {
             s.displayList.materials.begin()[1]->ior = 1.5f;
             s.Settings().trueRefractions = 1;
         }},
        {"glass over a mirror",
         [](TiledStage& s) {
             s.displayList.materials.begin()[1]->ior = 1.5f;
             s.displayList.materials.begin()[2]->reflection = 0.6f;
             s.Settings().trueRefractions = 1;
         }},
        {"wide lines",
         [](TiledStage& s) {
             s.Settings().render_edges = 1;
             s.Settings().lineWidth = 9;
         }},
        {"blurred", [](TiledStage& s) { s.RenderState().focalBlur = 0.2f; }},
        {"cartoon", [](TiledStage& s) { s.Settings().face_style = k3DStyleCartoon; }},
        {"sketch", [](TiledStage& s) { s.Settings().face_style = k3DStyleSketched; }},
        {"quick sketch",
         [](TiledStage& s) {
             s.Settings().face_style = k3DStyleSketched;
             s.RenderState().renderQuality = kRenderQualityLow;
         }},
    };
    for (const auto& [name, prepare] : pictures) {
        TiledStage stage;
        prepare(stage);
        const std::vector<uint8_t> whole = stage.RenderTile({0, 0, kHeight, kWidth});
        const QelDrawBuffer layout = stage.target;
        const std::vector<uint8_t> tiles = stage.RenderInTiles(66);
        int different = 0;
        for (size_t i = 0; i < whole.size(); i += 4)
            for (size_t channel = 0; channel < 4; ++channel)
                if (std::abs(whole[i + channel] - tiles[i + channel]) > 8) {
                    ++different;
                    break;
                }
        EXPECT_LT(different, kWidth * kHeight / 1000) << name << ", but for edges";
        if (testing::Test::HasFailure()) {
            stage.pixels = tiles;
            stage.target = layout;
            stage.target.pixels = stage.pixels.data();
            stage.Save(std::string("tiles ") + name + ".png");
        }
    }
}

TEST(Tiles, DrawOnlyWhatLiesInThem) {
    constexpr QelRect kCorner = {0, 0, 40, 40};
    TiledStage stage;
    stage.RenderTile(kCorner);
    gQelGLDrawTotals = {};
    const std::vector<uint8_t> empty = stage.RenderTile(kCorner);
    EXPECT_EQ(gQelGLDrawTotals.gpuTriangles + gQelGLDrawTotals.memoryTriangles, 0u);

    // What comes there is seen at once.
    QelDLNode* ball = stage.displayList.rootNode->firstChild;
    while (!QelDLModelOf(*ball))
        ball = ball->nextSibling;
    ball->matrix.m[12] -= 5.7f; // from the right
    ball->matrix.m[13] += 1.6f;
    EXPECT_NE(stage.RenderTile(kCorner), empty);
}
