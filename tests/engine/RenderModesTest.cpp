// What the host is offered has to look as it does with OpenGL.
#include "tests/engine/EngineStage.h"

namespace {

class ModeStage : public EngineStage {
public:
    explicit ModeStage(bool hasShaders) {
        AddBall({0.9f, 1.1f, 0.4f}, 0.4f, 0);
        Measure();
        DrawWithGL();
        RenderState().resolution = 160;
        Settings().eyeSeparation = 60;
        if (!hasShaders) RenderState().shaderProviderFunction = nullptr;
    }

    void Choose(uint64_t descriptor, uint64_t style) {
        QelRenderSettings& settings = Settings();
        settings = fBefore ? *fBefore : settings;
        fBefore = settings;
        enum Kind { kFaces = 2, kLines = 4, kPoints = 8, kStereo = 0x10 };
        const auto kind = Kind(descriptor & 0x1F);
        settings.render_faces = kind == kFaces || kind == kStereo;
        settings.render_edges = kind == kLines;
        settings.render_points = kind == kPoints;
        if (kind == kFaces) settings.face_style = style;
        if (kind == kLines) settings.edge_style = style;
        if (kind == kPoints) settings.point_style = style;
        settings.stereoEnabled = kind == kStereo;
        if (kind == kStereo) settings.stereoType = uint32_t(style);
    }

private:
    std::optional<QelRenderSettings> fBefore;
};

// The mean of the differences of all channels, with colours as they look over black.
double Difference(const HostStage& a, const HostStage& b) {
    const auto seen = [](const HostStage::Pixel& pixel) {
        return std::array{pixel.red * pixel.alpha / 255, pixel.green * pixel.alpha / 255,
                          pixel.blue * pixel.alpha / 255, int(pixel.alpha)};
    };
    double sum = 0;
    const QelImageSize& size = a.target.sceneSize;
    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x) {
            const auto one = seen(a.At(x, y)), other = seen(b.At(x, y));
            for (size_t i = 0; i < one.size(); ++i)
                sum += std::abs(one[i] - other[i]);
        }
    return sum / (4.0 * size.width * size.height);
}

} // namespace

TEST(RenderModes, LookTheSameWithoutShaders) {
    ModeStage usual(true), plain(false);
    plain.Render();
    ASSERT_FALSE(plain.record->shadersUsable);
    ASSERT_GT(plain.record->renderModeCount, 0);
    for (int i = 0; i < plain.record->renderModeCount; ++i) {
        const uint64_t descriptor = plain.record->renderModeDescriptors[i];
        const uint64_t style = plain.record->renderModeStyles[i];
        std::string name;
        for (const char16_t* c = plain.record->renderModeNames[i]; *c; ++c)
            name += char(*c);
        SCOPED_TRACE(name + " of kind " + std::to_string(descriptor & 0xFF));
        for (ModeStage* stage : {&usual, &plain}) {
            stage->Choose(descriptor, style);
            EXPECT_EQ(stage->Render(), QEL_ERROR_NONE);
        }
        EXPECT_LT(Difference(usual, plain), 6);
    }
}
