#include "gl/shaders/QelCgShader.h"
#include "host/editor/ShaderFiles.h"
#include "tests/gl/Canvas.h"

namespace {

constexpr int kSize = 32, kSlices = 64;
constexpr float kRadius = 0.8f;

// A solid ball with a red left and a white right half.
uint32_t MakeBall() {
    std::vector<float4> voxels;
    const auto place = [](int i) { return (i + 0.5f) / kSize * 2 - 1; };
    for (int z = 0; z < kSize; ++z)
        for (int y = 0; y < kSize; ++y)
            for (int x = 0; x < kSize; ++x) {
                const float4 p(place(x), place(y), place(z), 0);
                // The edge is two voxels wide.
                const float fromEdge = (kRadius - std::sqrt(Dot3(p, p))) * kSize / 2;
                const float density = std::clamp(fromEdge / 2 + 0.5f, 0.0f, 1.0f);
                voxels.emplace_back(1, p.x > 0, p.x > 0, density);
            }
    uint32_t texture = 0;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_3D, texture);
    glTexImage3D(GL_TEXTURE_3D, 0, GL_RGBA8, kSize, kSize, kSize, 0, GL_RGBA, GL_FLOAT,
                 voxels.data());
    glTexParameteri(GL_TEXTURE_3D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    return texture;
}

// From back to front. The alpha of the canvas keeps what still shines through.
void DrawSlices(Canvas& canvas, const QelCgShader& shader) {
    glClearColor(0, 0, 0, 1);
    canvas.Clear();
    glDisable(GL_DEPTH_TEST);
    glEnable(GL_BLEND);
    glBlendFuncSeparate(GL_ONE, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE_MINUS_SRC_ALPHA);
    shader.Bind();
    glColor4f(1, 1, 1, 1.0f / kSlices);
    for (int i = 0; i < kSlices; ++i) {
        const float depth = (i + 0.5f) / kSlices;
        glBegin(GL_QUADS);
        for (const auto& [u, v] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
            glTexCoord3f(u, v, depth);
            glVertex3f(2 * u - 1, 2 * v - 1, 2 * depth - 1);
        }
        glEnd();
    }
    shader.Unbind();
}

} // namespace

TEST(VolumeShader, ShowsABallAsDenseAsItIsThick) {
    Canvas canvas(64);
    const uint32_t ball = MakeBall();
    constexpr float kDensity = 4;
    constexpr float kFullDensity = 8;
    const float hazy = std::exp(-kDensity * kRadius);
    const struct {
        const char* defines;
        float shinesThrough;
    } cases[] = {{"#define USE_VOLUME_COLOR\n\r", hazy},
                 {"#define USE_VOLUME_SHADING_GRADIENT\n\r", hazy},
                 {"#define USE_VOLUME_GRADIENT_SOLID_RENDERING\n\r", 0}};
    for (const auto& [defines, shinesThrough] : cases) {
        const auto shader = QelCgShader::Load(
            ServeShaderFile,
            {"volume_shaders.cg", "vertVolume", "fragUniversalVolumeShader", defines});
        ASSERT_TRUE(shader);
        const auto find = [&](const char* name) {
            return shader->Find(QelCgStage::kFragment, name);
        };
        constexpr float kVoxel = 1.0f / kSize;
        shader->Set(shader->Find(QelCgStage::kVertex, "modelViewProj"),
                    QelSSEMatrix::Scaling(1, 1, -1));
        shader->Set(find("volume_opacity_multiplier"), kDensity / kFullDensity, 0.0f);
        shader->Set(find("gradientSamplingDistancesTexture"), kVoxel, kVoxel, kVoxel);
        shader->Set(find("gradientSamplingDistancesObject"), 1.0f, 1.0f, 1.0f);
        shader->SetTexture(find("voltexture"), ball);
        DrawSlices(canvas, *shader);

        const float4 left = canvas.At(0.45f, 0.5f), right = canvas.At(0.55f, 0.5f);
        EXPECT_NEAR(right.w, shinesThrough, 0.04f) << defines;
        EXPECT_GT(left.x, 0.7f);
        EXPECT_EQ(left.y, 0);
        EXPECT_GT(right.y, 0.7f);
        EXPECT_EQ(canvas.At(0.02f, 0.02f).w, 1);
    }
}
