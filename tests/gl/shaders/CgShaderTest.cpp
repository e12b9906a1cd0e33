/*
 * Checks shaders mostly by what they paint: a test builds one from source text, looks parameters
 * up by stage and name, sets them, draws, and compares the pixel at the centre of a small canvas
 * with a colour worked out by hand. Two tests draw nothing and instead look at the report left by
 * a failed compile and at the size limit for loaded text. Each drawing test creates its Canvas
 * before any shader, and C++ destroys locals in reverse order, so the shaders go first. Inputs are
 * chosen so that a mixed-up value or texture changes the expected colour.
 */
#include "gl/shaders/QelCgShader.h"

#include <cstring>
#include <filesystem>

#include "base/QelPaths.h"
#include "gl/errors/QelGLNoObject.h"
#include "gl/shaders/QelShaderText.h"
#include "host/editor/ShaderFiles.h"
#include "records/engine/QelMarkerFiles.h"
#include "tests/base/LogCapture.h"
#include "tests/gl/Canvas.h"

namespace {

constexpr auto kVertex = QelCgStage::kVertex, kFragment = QelCgStage::kFragment;

// One texel of a plain colour.
uint32_t MakeTexture(GLenum target, float r, float g, float b) {
    // Targets other than 1D and 3D take the 2D upload, which is also the right call for
    // GL_TEXTURE_RECTANGLE. The caller owns the returned name.
    const float texel[] = {r, g, b, 1};
    uint32_t texture = 0;
    glGenTextures(1, &texture);
    glBindTexture(target, texture);
    if (target == GL_TEXTURE_1D)
        glTexImage1D(target, 0, GL_RGBA8, 1, 0, GL_RGBA, GL_FLOAT, texel);
    else if (target == GL_TEXTURE_3D)
        glTexImage3D(target, 0, GL_RGBA8, 1, 1, 1, 0, GL_RGBA, GL_FLOAT, texel);
    else
        glTexImage2D(target, 0, GL_RGBA8, 1, 1, 0, GL_RGBA, GL_FLOAT, texel);
    // Only level 0 exists, and the default minifying filter of 1D, 2D and 3D textures wants
    // mipmaps. Without this line they would be incomplete and not sample their texel.
    glTexParameteri(target, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    // Left unbound, so that a shader can only see the texture through SetTexture.
    glBindTexture(target, 0);
    return texture;
}

void Draw(Canvas& canvas, const QelCgShader& shader) {
    // Clearing first keeps an earlier frame from passing for the result of this one.
    canvas.Clear();
    shader.Bind();
    Canvas::DrawSquare();
    shader.Unbind();
}

void ExpectColor(const float4& seen, float r, float g, float b) {
    // The tolerance absorbs 8-bit rounding: 0.5 is stored as 127/255 or 128/255, about 0.002 off.
    EXPECT_NEAR(seen.x, r, 0.01f);
    EXPECT_NEAR(seen.y, g, 0.01f);
    EXPECT_NEAR(seen.z, b, 0.01f);
}

} // namespace

// Both stages declare tint with a default of 0.25, but only the vertex one is changed. Vertex tint
// (0.5, 0, 0) times turn gives (0, 0.5, 0), and the fragment stage adds its untouched 0.25 to each
// channel: (0.25, 0.75, 0.25). A shared tint would give (0.5, 0.5, 0) instead.
TEST(CgShader, KeepsTheValuesOfBothHalvesApart) {
    Canvas canvas(16);
    const auto shader = QelCgShader::FromCg(
        "uniform float3 tint = 0.25;\n"
        "uniform float4x4 turn;\n"
        "struct Out { float4 place : POSITION; float3 color : TEXCOORD3; };\n"
        "Out vertexMain(float4 place : POSITION) {\n"
        "    Out o; o.place = place; o.color = mul(turn, float4(tint, 0)).xyz; return o;\n"
        "}\n"
        "float4 fragmentMain(float3 color : TEXCOORD3) : COLOR { return float4(color + tint, 1); }",
        "vertexMain", "fragmentMain");
    ASSERT_TRUE(shader);
    // The fragment program doesn't use turn, so looking it up in that stage must fail although the
    // vertex stage has it.
    EXPECT_FALSE(shader->Find(kFragment, "turn"));
    // Red becomes green, and so on.
    shader->Set(shader->Find(kVertex, "turn"),
                QelSSEMatrix{{{0, 1, 0, 0}, {0, 0, 1, 0}, {1, 0, 0, 0}, {0, 0, 0, 1}}});
    shader->Set(shader->Find(kVertex, "tint"), 0.5f, 0.0f, 0.0f);
    // The second frame sets nothing again, which shows that values outlast Unbind.
    for (int frame = 0; frame < 2; ++frame) {
        Draw(canvas, *shader);
        ExpectColor(canvas.At(0.5f, 0.5f), 0.25f, 0.75f, 0.25f);
    }
}

TEST(CgShader, ReadsTexturesOfEveryKind) {
    Canvas canvas(16);
    const auto shader = QelCgShader::FromCg(
        "uniform sampler1D line1; uniform sampler2D image; uniform sampler3D block;\n"
        "uniform samplerRECT pixels;\n"
        "float4 vertexMain(float4 place : POSITION) : POSITION { return place; }\n"
        "float4 fragmentMain() : COLOR {\n"
        "    return tex1D(line1, 0.5) + tex2D(image, float2(0.5, 0.5)) +\n"
        "           tex3D(block, float3(0.5, 0.5, 0.5)) + texRECT(pixels, float2(0.5, 0.5));\n"
        "}",
        "vertexMain", "fragmentMain");
    ASSERT_TRUE(shader);
    const auto find = [&](const char* name) { return shader->Find(kFragment, name); };
    // Each of the first three textures feeds one channel with 0.5 and the rectangle adds a
    // different amount to each, so the sum is 0.7, 0.8, 0.9. A missing or swapped texture shows up
    // in the channel it touches.
    const auto setAll = [&] {
        EXPECT_TRUE(shader->SetTexture(find("line1"), MakeTexture(GL_TEXTURE_1D, 0.5f, 0, 0)));
        EXPECT_TRUE(shader->SetTexture(find("image"), MakeTexture(GL_TEXTURE_2D, 0, 0.5f, 0)));
        EXPECT_TRUE(shader->SetTexture(find("block"), MakeTexture(GL_TEXTURE_3D, 0, 0, 0.5f)));
        EXPECT_TRUE(shader->SetTexture(find("pixels"),
                                       MakeTexture(GL_TEXTURE_RECTANGLE, 0.2f, 0.3f, 0.4f)));
    };
    setAll();
    Draw(canvas, *shader);
    ExpectColor(canvas.At(0.5f, 0.5f), 0.7f, 0.8f, 0.9f);
    // A texture serves for one draw only, unlike the plain values, so every sampler now reads
    // black.
    Draw(canvas, *shader); // without its textures
    ExpectColor(canvas.At(0.5f, 0.5f), 0, 0, 0);

    EXPECT_FALSE(shader->SetTexture(find("image"), kQelGLNoObject));
    EXPECT_FALSE(shader->SetTexture(find("image"), 12345));
    // Binding an unused name can create a texture under it, so this checks that the refused call
    // left none behind.
    EXPECT_FALSE(glIsTexture(kQelGLNoObject));
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

TEST(CgShader, ReadsItsInputsFromArrays) {
    // Corners run around the square, the order GL_QUADS needs.
    constexpr float kPlaces[][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    // The 9 in each row is padding. With size 3 and stride 16 it is skipped; read tightly packed,
    // the second vertex would start with it.
    constexpr float kTints[][4] = {
        {0.2f, 0.4f, 0.6f, 9}, {0.2f, 0.4f, 0.6f, 9}, {0.2f, 0.4f, 0.6f, 9}, {0.2f, 0.4f, 0.6f, 9}};
    Canvas canvas(16);
    const auto shader = QelCgShader::FromCg(
        "struct Mesh { float2 place : POSITION; float3 input : TEXCOORD3; };\n"
        "void vertexMain(Mesh mesh, out float4 place : POSITION, out float3 tint : COLOR) {\n"
        "    place = float4(mesh.place, 0, 1); tint = mesh.input;\n"
        "}\n"
        "float4 fragmentMain(float3 tint : COLOR) : COLOR { return float4(tint, 1); }",
        "vertexMain", "fragmentMain");
    ASSERT_TRUE(shader);
    GLuint buffer = 0;
    glGenBuffers(1, &buffer);
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    glBufferData(GL_ARRAY_BUFFER, sizeof kTints, kTints, GL_STATIC_DRAW);
    // With no buffer bound here, the arrays depend on the buffer field of their own description.
    // Places come straight from client memory, tints from the start of the buffer.
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    EXPECT_TRUE(
        shader->SetVertexArray("mesh.place", {.size = 2, .type = GL_FLOAT, .values = kPlaces}));
    EXPECT_TRUE(shader->SetVertexArray(
        "mesh.input", {.size = 3, .type = GL_FLOAT, .stride = 16, .buffer = buffer}));
    // Mesh has no member called normal, so both setting and disabling it must report failure.
    EXPECT_FALSE(shader->SetVertexArray("mesh.normal", {.size = 3, .type = GL_FLOAT}));

    canvas.Clear();
    shader->Bind();
    glDrawArrays(GL_QUADS, 0, 4);
    shader->Unbind();
    ExpectColor(canvas.At(0.5f, 0.5f), 0.2f, 0.4f, 0.6f);

    // Places live in a local array and tints in a buffer about to be deleted, so neither array may
    // stay enabled past this point.
    EXPECT_TRUE(shader->DisableVertexArray("mesh.place"));
    EXPECT_TRUE(shader->DisableVertexArray("mesh.input"));
    EXPECT_FALSE(shader->DisableVertexArray("mesh.normal"));
    EXPECT_FALSE(glIsEnabled(GL_VERTEX_ARRAY));
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    glDeleteBuffers(1, &buffer);
}

TEST(CgShader, GivesSmallParametersWhatFits) {
    Canvas canvas(16);
    // Four columns, with 9 in every slot that the smaller matrices must drop. A 9 that slips
    // through, or a transposed upload, spoils the colour.
    const QelSSEMatrix columns = {
        {{0.1f, 0.2f, 0.3f, 9}, {0.4f, 0.5f, 0.6f, 9}, {9, 9, 9, 9}, {0.2f, 0.1f, 0, 9}}};
    const auto expect = [&](const std::unique_ptr<QelCgShader>& shader, float r, float g, float b) {
        ASSERT_TRUE(shader);
        // The Cg programs declare only one of the two names, so the other Set receives a failed
        // Find and must do nothing, without raising a GL error.
        shader->Set(shader->Find(kFragment, "m"), columns);
        shader->Set(shader->Find(kFragment, "count"), 2.0f, 1.0f, 7.0f, 7.0f);
        Draw(canvas, *shader);
        ExpectColor(canvas.At(0.5f, 0.5f), r, g, b);
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    };
    const auto inCg = [](const std::string& main) {
        return QelCgShader::FromCg(
            "float4 vertexMain(float4 place : POSITION) : POSITION {\n"
            "    return place; }\n" +
                main,
            "vertexMain", "fragmentMain");
    };
    // Leaves the float4 constructor open; each case below supplies the channels and closes it.
    const std::string head = "float4 fragmentMain() : COLOR { return float4(";
    expect(inCg("uniform float3x3 m;" + head + "mul(m, float3(0, 1, 0)), 1); }"), 0.4f, 0.5f, 0.6f);
    // The vector picks columns 0 and 3: 0.1 + 0.2, 0.2 + 0.1 and 0.3 + 0 all make 0.3, so the last
    // column is proved to arrive.
    expect(inCg("uniform float3x4 m;" + head + "mul(m, float4(1, 0, 0, 1)), 1); }"), 0.3f, 0.3f,
           0.3f);
    expect(inCg("uniform float4x3 m;" + head + "mul(m, float3(1, 0, 0)).xyz, 1); }"), 0.1f, 0.2f,
           0.3f);
    expect(inCg("uniform float2x3 m;" + head + "mul(m, float3(0, 1, 0)), 0, 1); }"), 0.4f, 0.5f, 0);
    expect(inCg("uniform float2x2 m;" + head + "mul(m, float2(1, 0)), 0, 1); }"), 0.1f, 0.2f, 0);
    // Green tells an integer from a float: 2 / 4 is 0 in whole numbers but would be 0.5 otherwise.
    expect(inCg("uniform int count;" + head + "count * 0.2, count / 4, 0, 1); }"), 0.4f, 0, 0);
    expect(inCg("uniform int2 count;" + head + "count * 0.2, 0, 1); }"), 0.4f, 0.2f, 0);
    // In GLSL the bool turns 2.0 into true and so picks m[1], the second column.
    expect(QelCgShader::FromGLSL("void main() { gl_Position = gl_Vertex; }",
                                 "uniform mat3 m; uniform bool count;\n"
                                 "void main() { gl_FragColor = vec4(count ? m[1] : m[0], 1.0); }"),
           0.4f, 0.5f, 0.6f);
}

TEST(CgShader, LeavesAFailingTextInTheDocumentsFolder) {
    const TemporaryHome home;
    char marker[kQelPathCapacity];
    QelGetHostFolder(marker);
    const std::string switchFile = std::string(marker) + kMarkerSaveLog;
    // The temporary stream closes at the end of this statement, so the file is complete on disk
    // before the compile looks for it.
    std::ofstream(switchFile).put('\n');
    EXPECT_FALSE(QelCgShader::FromCg("float4 vertexMain() : POSITION { return nothing; }",
                                     "vertexMain", "fragmentMain"));
    // Removed right after the compile, so that saving doesn't stay switched on.
    std::filesystem::remove(switchFile);

    char documents[kQelPathCapacity];
    QelGetDocumentsFolder(documents, sizeof documents);
    const std::string report = ReadFile(std::string(documents) + "_bad_Cg_shader0.txt");
    // Position 0 means the report opens with the source itself; the entry name and the compiler's
    // message come as well.
    EXPECT_EQ(report.find("float4 vertexMain()"), 0u);
    EXPECT_NE(report.find("-- CG Program Entry is: vertexMain"), std::string::npos);
    EXPECT_NE(report.find("'nothing'"), std::string::npos) << report;
}

TEST(ShaderText, MustEndWithinItsRoom) {
    // Returns 0 just like the accepted loader below, so the refusal comes from the missing end of
    // the text and not from the result code.
    const auto endless = [](const char*, void* buffer, uint32_t size) {
        std::memset(buffer, 'x', size);
        return int16_t(0);
    };
    EXPECT_FALSE(QelLoadShaderText(endless, "text"));
    // Leaves the last byte unwritten, so the terminator has to come from QelLoadShaderText. A
    // length of 65535 means a room of 65536 bytes.
    const auto longest = [](const char*, void* buffer, uint32_t size) {
        std::memset(buffer, 'x', size - 1);
        return int16_t(0);
    };
    EXPECT_EQ(QelLoadShaderText(longest, "text")->size(), 65535u);
}

// Sampler uniforms start at unit 0. If both elements stayed there, they would read the same
// texture and the sum could not be red plus green, (1, 1, 0).
TEST(CgShader, GivesEachSamplerOfAnArrayItsUnit) {
    Canvas canvas(16);
    const auto shader = QelCgShader::FromGLSL(
        "void main() { gl_Position = gl_Vertex; }",
        "uniform sampler2D images[2];\n"
        "void main() { gl_FragColor = texture2D(images[0], vec2(0.5, 0.5)) +\n"
        "                             texture2D(images[1], vec2(0.5, 0.5)); }");
    ASSERT_TRUE(shader);
    uint32_t textures[] = {MakeTexture(GL_TEXTURE_2D, 1, 0, 0),
                           MakeTexture(GL_TEXTURE_2D, 0, 1, 0)};
    EXPECT_TRUE(shader->SetTexture(shader->Find(kFragment, "images[0]"), textures[0]));
    EXPECT_TRUE(shader->SetTexture(shader->Find(kFragment, "images[1]"), textures[1]));
    Draw(canvas, *shader);
    ExpectColor(canvas.At(0.5f, 0.5f), 1, 1, 0);
    glDeleteTextures(2, textures);
}
