#include "gl/volume/QelGLVolumeRenderer.h"

#include <cstring>

#include "gl/context/QelGLSupports.h"
#include "gl/volume/QelVolumeBricks.h"
#include "gl/volume/QelVolumeImages.h"
#include "host/editor/ShaderFiles.h"
#include "math/QelVector.h"
#include "tests/base/LogCapture.h"
#include "tests/gl/ViewStage.h"
#include "tests/gl/volume/FormulaVolume.h"

namespace {

constexpr QelVector3 kCore = {-0.3f, -0.25f, -0.2f}, kBox = {0.6f, 0.5f, 0.5f};

// A hazy blue ball with a dense yellow core, and a red box that lies beyond it on all three axes.
float4 BallAndBox(const float4& p) {
    const auto soft = [](float inside) { return std::clamp(inside * 20 + 0.5f, 0.0f, 1.0f); };
    const float box = std::min({0.2f - std::fabs(p.x - kBox.x), 0.1f - std::fabs(p.y - kBox.y),
                                0.3f - std::fabs(p.z - kBox.z)});
    if (box > -0.05f) return {0.9f, 0.15f, 0.1f, soft(box)};
    const float distance = Length(ToVector3(p) - kCore);
    const float core = soft(0.25f - distance), ball = soft(0.55f - distance);
    const float4 color = float4(0.2f, 0.5f, 1, 0) * (1 - core) + float4(1, 0.8f, 0.1f, 0) * core;
    return {color.x, color.y, color.z, std::max(core, ball * 0.12f)};
}

bool IsYellow(const float4& c) { return c.w > 0.3f && c.x > 1.3f * c.z && c.y > 1.3f * c.z; }
bool IsRed(const float4& c) { return c.w > 0.3f && c.x > 2 * c.y; }

class VolumeStage : public testing::Test {
protected:
    VolumeStage() {
        Positive().renderVolume = 1;
        Positive().render_faces = 0;
        fStage.State().shaderProviderFunction = ServeShaderFile;
    }
    ~VolumeStage() override {
        if (HasFailure()) fStage.Save("volume.png");
    }

    QelRenderSettings& Positive() { return fStage.State().currentRenderSettings; }
    QelRenderSettings& Negative() { return fStage.State().contextRenderSettings; }

    void Draw() {
        fStage.Clear();
        DrawOver();
    }
    void DrawOver(bool keepsTransmittance = false) {
        QelGLTarget target = fStage.Target();
        target.keepsTransmittance = keepsTransmittance;
        fRenderer.Draw(fStage.Input(), fStage.View(), target);
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    }

    ViewStage fStage{200};
    FormulaVolume fVolume{64, 64, 64, 4, BallAndBox};
    QelDLNode* fNode = fVolume.AddTo(&fStage.List(), &fStage.State());
    QelGLVolumeRenderer fRenderer;
};

} // namespace

TEST_F(VolumeStage, IsTheSameBodyFromAllSides) {
    const struct {
        QelVector3 eye, up;
    } views[] = {{{0, 0, 6}, {0, 1, 0}},  {{6, 0, 0}, {0, 1, 0}},  {{0, 0, -6}, {0, 1, 0}},
                 {{-6, 0, 0}, {0, 1, 0}}, {{0, 6, 0}, {0, 0, -1}}, {{0, -6, 0}, {0, 0, 1}}};
    for (const auto& [eye, up] : views) {
        fStage.LookFrom(eye, up);
        Draw();
        EXPECT_TRUE(IsYellow(fStage.At(kCore))) << eye.x << eye.y << eye.z;
        EXPECT_TRUE(IsRed(fStage.At(kBox))) << eye.x << eye.y << eye.z;
        const float4 box = fStage.View().camera->ProjectPoint(kBox) * (1 / 200.0f);
        EXPECT_EQ(fStage.At(1 - box.x, box.y).w, 0);
        EXPECT_EQ(fStage.At(box.x, 1 - box.y).w, 0);
    }
    EXPECT_EQ(fVolume.requests, 64); // the host was asked for each slice once
}

TEST_F(VolumeStage, IsPlacedByItsNode) {
    fNode->matrix = Translation({-0.5f, 0, 0}) * RotationZ(1) * Scaling({0.8f, 0.5f, 0.5f});
    fStage.LookFrom({3, 2, 5});
    Draw();
    EXPECT_TRUE(IsYellow(fStage.At(TransformPoint(fNode->matrix, kCore))));
    EXPECT_TRUE(IsRed(fStage.At(TransformPoint(fNode->matrix, kBox))));
}

TEST_F(VolumeStage, LooksAsItsStyleSays) {
    const QelVector3 haze = kCore + QelVector3{0, 0.4f, 0};
    const struct {
        uint64_t style;
        float core, haze; // opacity
    } cases[] = {{k3DStyleVolumeNormalBlended, 0.98f, 0.5f},
                 {k3DStyleVolumeMIP, 1, 0.12f},
                 {k3DStyleVolumeAlphaBlended, 0.86f, 0.3f},
                 {k3DStyleVolumeTransferFunction, 0.86f, 0.3f},
                 {k3DStyleVolumeShaded, 1, 0}};
    for (const auto& [style, core, hazeOpacity] : cases) {
        Positive().volume_style = style;
        Draw();
        EXPECT_NEAR(fStage.At(kCore).w, core, 0.1f) << style;
        EXPECT_NEAR(fStage.At(haze).w, hazeOpacity, 0.1f) << style;
        EXPECT_EQ(IsYellow(fStage.At(kCore)), style != k3DStyleVolumeTransferFunction) << style;
    }
}

TEST_F(VolumeStage, OfOpaqueImagesIsClearWhereTheyAreDark) {
    for (const int channels : {1, 4}) {
        FormulaVolume scan(40, 30, 20, channels, [](const float4& p) {
            const float light = BallAndBox(p).w;
            return float4(light, light, light, 1);
        });
        fStage.State().appData = &scan;
        fRenderer.Invalidate();
        Draw();
        EXPECT_GT(fStage.At(kCore).x, 0.4f);
        EXPECT_GT(fStage.At(kCore).w, 0.6f);
        EXPECT_LT(fStage.At({0, 0.8f, 0}).w, 0.02f);
    }
}

// A host's own program tells by these lines what to make of a volume.
TEST_F(VolumeStage, TellsTheProgramWhatItsStyleShows) {
    constexpr char kText[] = R"(
        uniform float4x4 modelViewProj;
        float4 vertVolume(float4 place : POSITION) : POSITION { return mul(modelViewProj, place); }
        float4 fragUniversalVolumeShader() : COLOR {
            float4 color = float4(0, 0, 0, 1);
        #ifdef USE_VOLUME_COLOR
            color.r = 1;
        #endif
        #ifdef USE_VOLUME_1D_TRANSFER_FUNCTION
            color.g = 1;
        #endif
        #ifdef USE_VOLUME_GRADIENT_SOLID_RENDERING
            color.b = 1;
        #endif
            return color;
        })";
    static const std::string text = kText;
    fStage.State().shaderProviderFunction = [](const char*, void* buffer, uint32_t) {
        std::memcpy(buffer, text.c_str(), text.size() + 1);
        return int16_t(0);
    };
    const struct {
        uint64_t style;
        bool isSurface;
        float4 color;
    } cases[] = {{k3DStyleVolumeNormalBlended, false, {1, 0, 0, 1}},
                 {k3DStyleVolumeNormalBlended, true, {1, 0, 0, 1}},
                 {k3DStyleVolumeAlphaBlended, false, {0, 0, 0, 1}},
                 {k3DStyleVolumeTransferFunction, false, {0, 1, 0, 1}},
                 {k3DStyleVolumeShaded, false, {0, 0, 1, 1}}};
    for (const int channels : {1, 4}) {
        FormulaVolume scan(16, 16, 16, channels, BallAndBox);
        fStage.State().appData = &scan;
        fRenderer.Invalidate();
        for (const auto& [style, isSurface, color] : cases) {
            Positive().volume_style = style;
            Positive().render_faces = isSurface;
            Positive().face_style = isSurface ? k3DStyleVolumeFromSurface : k3DStyleSmooth;
            Draw();
            for (int i = 0; i < 4; ++i)
                EXPECT_EQ(fStage.At(kCore)[i], color[i]) << style << " " << channels << " " << i;
        }
    }
}

TEST_F(VolumeStage, KeepsTheColorOfSolidBodies) {
    Positive().volume_style = k3DStyleVolumeShaded;
    const struct {
        const char* what;
        float4 body, around;
    } cases[] = {{"dark teal", {0.05f, 0.35f, 0.35f, 1}, {0, 0, 0, 0}},
                 {"nearly black", {0.02f, 0.03f, 0.02f, 1}, {1, 1, 1, 0}},
                 {"grey, without opacity", {0.5f, 0.5f, 0.5f, 1}, {0, 0, 0, 1}}};
    for (const auto& [what, body, around] : cases) {
        FormulaVolume ball(64, 64, 64, 4, [&](const float4& p) {
            return Length(ToVector3(p)) < 0.6f ? body : around;
        });
        fStage.State().appData = &ball;
        fRenderer.Invalidate();
        Draw();
        const float4 middle = fStage.At({0, 0, 0});
        for (int channel = 0; channel < 4; ++channel)
            EXPECT_NEAR(middle[channel], body[channel], 0.03f) << what << channel;
        EXPECT_EQ(fStage.At({0.8f, 0.8f, 0}).w, 0) << what;
    }
}

// What one sees straight through the volume, added up in small steps from the front.
TEST(Volume, AddsUpAllThatOneLooksThrough) {
    const FormulaVolume::Formula thinWhite = [](const float4&) {
        return float4(1, 1, 1, 1 / 255.0f);
    };
    const FormulaVolume::Formula denseFront = [](const float4& p) {
        return float4(0.5f + p.z / 2, 0.5f, 0.5f - p.z / 2, p.z > 0.8f ? 1 : 0.05f);
    };
    for (const auto& formula : {thinWhite, denseFront})
        for (const int depth : {48, 64, 500}) {
            ViewStage stage(32);
            QelRenderState& state = stage.State();
            state.currentRenderSettings.renderVolume = 1;
            state.shaderProviderFunction = ServeShaderFile;
            state.orthographic = true;
            state.orthographicScale = 3;
            stage.Refresh();
            FormulaVolume volume(4, 4, depth, 4, formula);
            volume.AddTo(&stage.List(), &state);
            stage.Clear();
            QelGLVolumeRenderer().Draw(stage.Input(), stage.View(), stage.Target());

            constexpr int kSteps = 20000;
            constexpr double kFullDensity = 8, kThickness = 2;
            double shines = 1, seen[3] = {};
            for (int step = 0; step < kSteps; ++step) {
                const float4 color = formula({0, 0, float(1 - (2 * step + 1.0) / kSteps), 1});
                const double opacity = 1 - std::exp(-kFullDensity * kThickness * color.w / kSteps);
                for (int channel = 0; channel < 3; ++channel)
                    seen[channel] += shines * opacity * color[channel];
                shines *= 1 - opacity;
            }
            const float4 drawn = stage.At({0, 0, 0});
            EXPECT_NEAR(drawn.w, 1 - shines, 0.01) << depth;
            for (int channel = 0; channel < 3; ++channel)
                EXPECT_NEAR(drawn[channel], seen[channel] / (1 - shines), 0.02) << depth << channel;
        }
}

TEST_F(VolumeStage, ShowsItsInsideWhereItIsCut) {
    QelClipPlaneSettings& cut = fStage.State().clipPlane;
    cut.enabled = cut.drawIntersection = 1;
    cut.drawPlane = 0;
    cut.alignment = 2;
    cut.offsetPercent = -11;
    for (const bool isOrthographic : {true, false})
        for (const float side : {1.0f, -1.0f}) {
            fStage.State().orthographic = isOrthographic;
            fStage.State().orthographicScale = 3;
            fStage.LookFrom({0, 0, 6 * side});
            Draw();
            EXPECT_TRUE(IsYellow(fStage.At(kCore))) << isOrthographic << side;
            EXPECT_EQ(fStage.At(kBox).w, 0); // cut away
        }
    fStage.LookFrom({0, 0, 6});
    Draw();
    EXPECT_GT(fStage.At(kCore).x, 0.95f); // no haze before it

    Negative().renderVolume = 1;
    Negative().volume_style = k3DStyleVolumeShaded;
    Draw();
    EXPECT_TRUE(IsRed(fStage.At(kBox)));
    cut.drawPlane = 1;
    cut.planeColor = {0, 0, 1};
    cut.planeOpacity = 0.5f;
    Draw();
    EXPECT_NEAR(fStage.At(0.5f, 0.03f).w, 0.5f, 0.01f);
}

TEST_F(VolumeStage, HasALookOfItsOwnOnEachSideOfACut) {
    QelClipPlaneSettings& cut = fStage.State().clipPlane;
    cut.enabled = 1;
    cut.drawIntersection = cut.drawPlane = 0;
    cut.alignment = 0;
    Positive().render_faces = 1;
    Positive().face_style = k3DStyleVolumeFromSurface;
    Positive().render_edges = Negative().render_edges = 1;
    Positive().edgeColor = {1, 0, 0};
    Positive().lineWidth = Negative().lineWidth = 5;
    Negative().renderVolume = 1;
    Negative().volume_style = k3DStyleVolumeShaded;
    const auto isBlue = [](const float4& c) { return c.w > 0.98f && c.z > 0.7f && c.x < 0.1f; };
    for (const bool isVolume : {true, false}) {
        fNode->mesh->isVolume = isVolume;
        Draw();
        const bool isCurrentRight = fStage.At({1, 1, 1}).y < 0.5f; // its edges are red
        const float side = isCurrentRight ? 1 : -1;
        EXPECT_TRUE(isBlue(fStage.At({0.5f * side, 0.8f, 0})));
        EXPECT_GT(fStage.At({-side, 1, 1}).y, 0.9f) << "the edges beyond are white";
        EXPECT_EQ(isBlue(fStage.At({-0.5f * side, 0.8f, 0})), !isVolume);
        EXPECT_EQ(IsRed(fStage.At(kBox)) || IsYellow(fStage.At(kCore)), isVolume);
    }
}

// Its left part is drawn as a tile of its own.
TEST_F(VolumeStage, HasWideEdgesThatGoOnFromTileToTile) {
    Positive().render_edges = 1;
    Positive().edgeColor = {1, 1, 1};
    Positive().lineWidth = 13;
    fStage.LookFrom({3, 2, 5});
    const auto read = [](int width) {
        std::vector<uint8_t> pixels(size_t(4 * width) * 200);
        glReadPixels(0, 0, width, 200, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
        return pixels;
    };
    for (int width = 40; width < 100; width += 5) {
        Draw();
        const std::vector<uint8_t> whole = read(width);
        QelGLCamera camera = *fStage.View().camera;
        camera.SetTileRect({0, 0, 200, width});
        QelGLView view = fStage.View();
        view.camera = &camera;
        QelGLTarget target = fStage.Target();
        target.width = width;
        fStage.Clear();
        glViewport(0, 0, width, 200);
        fRenderer.Draw(fStage.Input(), view, target);
        glViewport(0, 0, 200, 200);
        const std::vector<uint8_t> tile = read(width);
        int different = 0;
        for (size_t i = 0; i < tile.size(); i += 4)
            different += std::abs(tile[i + 3] - whole[i + 3]) > 100;
        EXPECT_LT(different, 6) << width;
    }
}

TEST_F(VolumeStage, IsLeftOutWithCardsThatCannotDrawIt) {
    QelGLSupports supports;
    supports.fRendererLowerCase = "geforce 7900 gt/pci/sse2";
    QelGLTarget target = fStage.Target();
    target.supports = &supports;
    fStage.Clear();
    const LogCapture log;
    fRenderer.Draw(fStage.Input(), fStage.View(), target);
    EXPECT_EQ(fStage.At(kCore).w, 0);
    EXPECT_TRUE(log.Contains("--- Volume Rendering NOT SUPPORTED!"));
}

TEST_F(VolumeStage, TellsTheLogWhatItDraws) {
    const LogCapture log;
    Draw();
    for (const char* line :
         {"Volumes: Source volume detected at 64 x 64 x 64",
          "+3D Brick texture (64 x 64 x 64) load....Done...", "Brick Array Count: Drawing 1 bricks",
          "VOLUME RENDERING> Emitting 200 Slices..."})
        EXPECT_TRUE(log.Contains(line)) << log.Text();
}

TEST_F(VolumeStage, LetsTheFrameShineThrough) {
    fStage.Clear(0, 1, 0, 0.5f);
    DrawOver(true);
    const float4 haze = fStage.At(kCore + QelVector3{0, 0.4f, 0}), beside = fStage.At(0.05f, 0.9f);
    EXPECT_GT(haze.z, 0.2f);
    EXPECT_GT(haze.y, 0.4f);
    EXPECT_NEAR(haze.w, 0.25f, 0.05f);
    EXPECT_EQ(beside.y, 1);
    EXPECT_NEAR(beside.w, 0.5f, 0.01f);
}

TEST_F(VolumeStage, HidesWhatIsDrawnBehindItsBox) {
    Positive().render_edges = 1;
    Positive().edgeColor = {1, 1, 1};
    Positive().lineWidth = 4;
    Draw();
    EXPECT_EQ(fStage.At({1, 0, 1}).w, 1); // an edge
    fStage.View().camera->LoadProjection();
    glColor4f(0, 1, 0, 1);
    glBegin(GL_QUADS);
    for (const auto& [x, y] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, 1}})
        glVertex3f(2 * x, 2 * y, 0);
    glEnd();
    EXPECT_EQ(fStage.At({0.3f, 0.5f, 0}).y, 0);
    EXPECT_EQ(fStage.At({0, 1.3f, 0}).y, 1);
}

TEST_F(VolumeStage, FollowsTheImagesOfTheHost) {
    Draw();
    const auto update = [&](int32_t id, const char* name) {
        QelTextureKey key = {};
        key.fQuillmereID = id;
        strcpy(key.name, name);
        fRenderer.UpdateTexture(fStage.Input(), key);
    };
    update(7, "unknown");
    EXPECT_EQ(fVolume.requests, 64);
    update(7, "");
    EXPECT_EQ(fVolume.requests, 65);
    for (int32_t slice = 0; slice < 64; ++slice)
        update(~slice, "");
    EXPECT_EQ(fVolume.requests, 65);
    Draw();
    EXPECT_EQ(fStage.At(kCore).w, 0);
    fRenderer.Invalidate();
    Draw();
    EXPECT_TRUE(IsYellow(fStage.At(kCore)));
}

TEST_F(VolumeStage, IsOneFaceForTheMouse) {
    Positive().face_style = k3DStyleFaceIDs;
    fStage.Clear(1, 1, 1, 0);
    DrawOver();
    const float4 inside = fStage.At({0, 0.8f, 0}), outside = fStage.At(0.02f, 0.02f);
    EXPECT_EQ(inside.x + inside.y + inside.z, 0);
    EXPECT_EQ(inside.w, 1);
    EXPECT_EQ(outside.w, 0);
    EXPECT_EQ(fStage.State().faceIDsInBoundingBoxMode, 1);
}

TEST_F(VolumeStage, StandsForASurface) {
    fNode->mesh->isVolume = 0;
    Draw();
    EXPECT_EQ(fStage.At({0, 0, 0}).w, 0);
    Positive().render_faces = 1;
    Positive().face_style = k3DStyleVolumeFromSurface;
    Draw();
    EXPECT_GT(fStage.At({0, 0, 0}).z, 0.99f);
    EXPECT_LT(fStage.At({0, 0, 0}).x, 0.01f);
    EXPECT_EQ(fVolume.requests, 0);
}

TEST(VolumeTexture, FitsTheCard) {
    constexpr uint32_t kMegabyte = 1 << 20;
    const struct {
        QelVolumeSize source;
        uint32_t memory;
        QelVolumeSize fitted;
    } cases[] = {{{300, 200, 120}, 1024 * kMegabyte, {512, 256, 128}},
                 {{300, 200, 120}, 128 * kMegabyte, {256, 256, 128}},
                 {{1, 1, 5000}, 0, {2, 2, 1024}},
                 {{1024, 1024, 1024}, 0, {1024, 1024, 512}}, // 4 GB
                 {{512, 512, 512}, 64 * kMegabyte, {2, 2, 2}}};
    for (const auto& [source, memory, fitted] : cases) {
        const QelVolumeSize size = QelFitVolumeTexture(source, 1024, memory);
        EXPECT_EQ(size.width, fitted.width);
        EXPECT_EQ(size.height, fitted.height);
        EXPECT_EQ(size.depth, fitted.depth);
    }
}

TEST(VolumeTexture, TakesTheImagesThatTheHostHas) {
    using Bytes = std::vector<uint8_t>;
    const struct {
        const char* what;
        int width, height, rowBytes;
        Bytes pixels;
        int channels;
        Bytes slice; // 2 x 2
    } cases[] = {
        {"as asked", 2, 2, -2, {1, 2, 3, 4}, 1, {1, 2, 3, 4}},
        {"top row first", 2, 2, 2, {1, 2, 3, 4}, 1, {3, 4, 1, 2}},
        {"longer rows", 2, 2, -3, {1, 2, 0, 3, 4, 0}, 1, {1, 2, 3, 4}},
        {"with alpha", 2, 2, -4, {1, 9, 2, 9, 3, 9, 4, 9}, 1, {1, 2, 3, 4}},
        {"half the size", 1, 1, -1, {7}, 1, {7, 7, 7, 7}},
        {"twice the size", 4, 2, -4, {1, 0, 2, 0, 3, 0, 4, 0}, 1, {1, 2, 3, 4}},
        {"without alpha",
         1,
         1,
         -3,
         {1, 2, 3},
         4,
         {1, 2, 3, 255, 1, 2, 3, 255, 1, 2, 3, 255, 1, 2, 3, 255}},
        {"nothing", 0, 2, 0, {1}, 1, {}},
        {"too short rows", 4, 2, 2, {1, 2, 3, 4}, 1, {}},
    };
    for (const auto& c : cases) {
        Bytes pixels = c.pixels;
        QelDrawBuffer image = {};
        image.pixels = pixels.data();
        image.rowBytes = c.rowBytes;
        image.sceneSize = {c.height, c.width};
        image.bitsPerPixel = 8;
        EXPECT_EQ(QelMakeVolumeSlice(image, 2, 2, c.channels).bytes, c.slice) << c.what;
    }
}

TEST(VolumeTexture, TakesImagesOf16Bits) {
    uint16_t pixels[] = {1000, 2000, 3000, 65534};
    QelDrawBuffer image = {};
    image.pixels = reinterpret_cast<uint8_t*>(pixels);
    image.rowBytes = -int32_t(sizeof pixels);
    image.sceneSize = {1, 1};
    image.bitsPerPixel = 16;
    const auto make = [&](int channels) {
        const QelVolumeSlice slice = QelMakeVolumeSlice(image, 1, 1, channels);
        EXPECT_EQ(slice.bytesPerChannel, 2);
        EXPECT_EQ(slice.HasClearPlaces(), channels == 4);
        std::vector<uint16_t> values(slice.bytes.size() / 2);
        memcpy(values.data(), slice.bytes.data(), slice.bytes.size());
        return values;
    };
    EXPECT_EQ(make(4), (std::vector<uint16_t>{1000, 2000, 3000, 65534}));
    EXPECT_EQ(make(1), (std::vector<uint16_t>{3000}));
}

TEST(VolumeTexture, EndsClearlyAtTheBordersOfItsImages) {
    std::vector<uint8_t> image(3 * 3 * 4, 100);
    image[4 * 4 + 3] = 0; // the middle is clear
    const auto texel = [](const auto& rgba, size_t i) {
        return std::vector<int>(&rgba[4 * i], &rgba[4 * i] + 4);
    };
    EXPECT_EQ(QelExtractAlphaChannel(image),
              (std::vector<uint8_t>{100, 100, 100, 100, 0, 100, 100, 100, 100}));
    std::vector<uint8_t> clear = image;
    QelClearImageBorderAlpha(clear, 3, QelVolumeBorder::kClear);
    EXPECT_EQ(texel(clear, 5), (std::vector<int>{100, 100, 100, 0}));
    EXPECT_EQ(texel(clear, 4), (std::vector<int>{0, 0, 0, 0}));
    std::vector<uint16_t> fading(4 * 4 * 4, 60000);
    QelClearImageBorderAlpha(fading, 4, QelVolumeBorder::kFading);
    EXPECT_EQ(texel(fading, 7), (std::vector<int>{30000, 30000, 30000, 30000}));
    EXPECT_EQ(texel(fading, 6), (std::vector<int>{60000, 60000, 60000, 60000}));
}
