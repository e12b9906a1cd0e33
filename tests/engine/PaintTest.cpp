// Strokes in every depth of colour, checked against where each texel really shows.
#include <cmath>
#include <vector>

#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/lists/QelSceneMemory.h"
#include "tests/engine/EngineStage.h"

namespace {

constexpr int kView = 300, kTexture = 128;
constexpr QelVector3 kEye = {-0.8f, -0.6f, 5.9f};
// Turns the ball about the view axis, and moves it.
constexpr QelMatrix kPlace = {{0.6f, 0.8f, 0, 0, -0.8f, 0.6f, 0, 0, 0, 0, 1, 0, 0.2f, 0, -0.3f, 1}};

// The ball gets to its place as a whole, or by its only bone.
class PaintStage : public EngineStage {
public:
    PaintStage(int size, bool byBone) : EngineStage(size, size), fMatrix(kPlace) {
        DrawWithGL();
        LookFrom(kEye, {0, 0, 0});
        for (QelDLNode* node : QelDLWalk(displayList.rootNode))
            if (QelMesh* mesh = QelDLMeshOf(*node)) {
                if (byBone) {
                    mesh->numBones = 1;
                    mesh->bones = QelAllocateZeroed<QelMeshBone>(1);
                    node->boneInformation = &fPose;
                } else {
                    node->matrix = kPlace;
                }
            }
    }

private:
    QelMatrix fMatrix;
    QelDLBoneInformation fPose = {&fMatrix};
};

// Every pixel of the stroke holds its own place, from 0 to 1. The face ids follow.
template <class Channel>
std::vector<uint8_t> MakeStroke(const std::vector<uint8_t>& faceIDs, float white) {
    std::vector<uint8_t> stroke(sizeof(Channel) * 4 * kView * kView + faceIDs.size());
    auto* channel = reinterpret_cast<Channel*>(stroke.data());
    for (int y = 0; y < kView; ++y)
        for (int x = 0; x < kView; ++x)
            for (const float value : {(x + 0.5f) / kView, (y + 0.5f) / kView, 0.25f, 1.0f})
                *channel++ = Channel(value * white);
    std::copy(faceIDs.begin(), faceIDs.end(), reinterpret_cast<uint8_t*>(channel));
    return stroke;
}

struct Place {
    double x, y;   // in the view, from 0 to 1
    double facing; // above 0: turned to the viewer
};

Place FindInView(double u, double v, const QelMatrix& eyeToWorld) {
    const double around = (2 * u + 1) * M_PI, up = (v - 0.5) * M_PI;
    const double onBall[] = {std::cos(up) * std::sin(around), std::sin(up),
                             std::cos(up) * std::cos(around)};
    double seen[3] = {}, facing = 0;
    for (int axis = 0; axis < 3; ++axis) {
        double normal = 0;
        for (int i = 0; i < 3; ++i)
            normal += kPlace[4 * i + axis] * onBall[i];
        const double way = normal + kPlace[12 + axis] - eyeToWorld[12 + axis];
        facing -= way * normal;
        for (int i = 0; i < 3; ++i)
            seen[i] += way * eyeToWorld[4 * i + axis];
    }
    const double scale = 0.5 / std::tan(15 * M_PI / 180) / -seen[2];
    return {0.5 + seen[0] * scale, 0.5 - seen[1] * scale, facing};
}

template <class Channel>
void ExpectPaintInPlace(float white, bool byBone) {
    constexpr int kBits = 8 * sizeof(Channel), kRowBytes = 4 * sizeof(Channel) * kTexture;
    SCOPED_TRACE(kBits);
    PaintStage view(kView, byBone), texture(kTexture, byBone);
    view.Settings().face_style = k3DStyleFaceIDs;
    ASSERT_EQ(view.Render(), QEL_ERROR_NONE);
    std::vector<uint8_t> stroke = MakeStroke<Channel>(view.pixels, white);

    texture.Settings().projection = QEL_PROJECT_REVERSE_TEXTURE;
    texture.RenderState().textureType = QelDiffuseMap;
    QelDrawBuffer& paint = texture.RenderState().paintBuffer;
    paint = view.record->drawBuffer;
    paint.pixels = stroke.data();
    paint.bitsPerPixel = kBits;
    std::vector<uint8_t> pixels(size_t(kRowBytes) * kTexture);
    QelDrawBuffer& buffer = texture.record->drawBuffer;
    buffer.pixels = pixels.data();
    buffer.bitsPerPixel = kBits;
    ASSERT_EQ(texture.Render(), QEL_ERROR_NONE);
    EXPECT_EQ(buffer.rowBytes, kRowBytes);

    int wrong = 0;
    const auto* channel = reinterpret_cast<const Channel*>(pixels.data());
    for (int y = 0; y < kTexture; ++y)
        for (int x = 0; x < kTexture; ++x, channel += 4) {
            const Place place =
                FindInView((x + 0.5) / kTexture, 1 - (y + 0.5) / kTexture, view.cameraToWorld);
            if (std::fabs(place.facing) < 0.6) continue; // near the outline
            const bool isPainted = channel[3] > 0;
            const double away = std::hypot(double(channel[0]) / white - place.x,
                                           double(channel[1]) / white - place.y);
            wrong += isPainted != (place.facing > 0) || (isPainted && away > 2.5 / kView);
        }
    EXPECT_LT(wrong, 20);
}

TEST(Paint, LandsWhereItWasInEveryDepth) {
    for (const bool byBone : {false, true}) {
        SCOPED_TRACE(byBone ? "bent" : "as it is");
        ExpectPaintInPlace<uint8_t>(255, byBone);
        ExpectPaintInPlace<uint16_t>(65535, byBone);
        ExpectPaintInPlace<float>(1, byBone);
    }
}

// They may be the first picture that OpenGL draws, such as on a ray-traced view.
TEST(Paint, OutlastsThePictureOfItsFaceNumbers) {
    constexpr size_t kBytes = size_t(4) * kTexture * kTexture;
    PaintStage stage(kTexture, false);
    stage.RenderState().appData = stage.state->appData;
    stage.RenderState().textureType = QelDiffuseMap;
    std::vector<uint8_t> stroke(2 * kBytes, 255);
    QelDrawBuffer& buffer = stage.record->drawBuffer;
    stage.RenderState().paintBuffer = buffer;
    stage.RenderState().paintBuffer.pixels = stroke.data();
    buffer.pixels = stroke.data() + kBytes;
    stage.Settings().face_style = k3DStyleFaceIDs;
    ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
    buffer.pixels = stage.pixels.data();
    stage.Settings().face_style = k3DStyleSmooth; // the view, once more
    ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
    stage.Settings().projection = QEL_PROJECT_REVERSE_TEXTURE;
    ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_FALSE(stage.IsEmpty());
}

TEST(Paint, NeedsTheDepthOfTheTexture) {
    PaintStage texture(kTexture, false);
    texture.Settings().projection = QEL_PROJECT_REVERSE_TEXTURE;
    texture.RenderState().paintBuffer = texture.target;
    for (const int bits : {0, 16, 64}) {
        texture.record->drawBuffer.bitsPerPixel = bits; // has room for 8
        EXPECT_EQ(texture.Render(), QEL_ERROR_RENDER_ABORTED) << bits;
    }
}

TEST(Paint, NeedsAStrokeOfAPossibleSize) {
    PaintStage texture(kTexture, false);
    texture.Settings().projection = QEL_PROJECT_REVERSE_TEXTURE;
    QelDrawBuffer& paint = texture.RenderState().paintBuffer;
    paint = texture.target;
    paint.tileRect = {0, 0, 2'000'000'000, 2'000'000'000};
    EXPECT_EQ(texture.Render(), QEL_ERROR_RENDER_ABORTED);
}

// A host may count what it hasn't delivered.
TEST(Paint, PassesOverMeshesWithoutFacesOrVertices) {
    PaintStage stage(kTexture, false);
    std::vector<uint8_t> stroke(size_t(8) * kTexture * kTexture, 255);
    stage.RenderState().textureType = QelDiffuseMap;
    stage.RenderState().paintBuffer = stage.target;
    stage.RenderState().paintBuffer.pixels = stroke.data();
    QelMesh* mesh = stage.scene->meshList;
    const QelMesh whole = *mesh;
    for (const QelProjection projection : {QEL_PROJECT_SCREEN, QEL_PROJECT_REVERSE_TEXTURE}) {
        stage.Settings().projection = projection;
        mesh->face = nullptr;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE) << projection;
        EXPECT_TRUE(stage.IsEmpty()) << projection;
        *mesh = whole;
        mesh->vertices = -3;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE) << projection;
        *mesh = whole;
    }
}

} // namespace
