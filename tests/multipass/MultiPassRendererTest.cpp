#include "multipass/QelMultiPassRenderer.h"

#include <GL/glew.h>

#include "../gl/context/GLTest.h"
#include "../math/ReportedMessages.h"
#include "HostFiles.h"
#include "gl/errors/QelGLNoObject.h"

namespace {

const std::string kVertex =
    "void main() { gl_Position = gl_Vertex; gl_TexCoord[0] = gl_MultiTexCoord0; }";

std::string Custom(const std::string& name, const std::string& inputs) {
    return "<kernel name='" + name +
           "'><shader type='custom' api='glsl' vertexFileName='v' fragmentFileName='" + name +
           "'/>" + inputs + "</kernel><node name='" + name + "' kernel='" + name + "'/>";
}
std::string Input(const std::string& name, const std::string& sampler, int slot = 0) {
    return "<image_input name='" + name + "' sampler2Dbind='" + sampler + "' sampler2Dslot='" +
           std::to_string(slot) + "'/>";
}
std::string Connect(const std::string& from, const std::string& to, const std::string& input) {
    return "<connect fromNode='" + from + "' toNode='" + to + "' fromOutput='result' toInput='" +
           input + "'/>";
}

// A picture of 60 x 40 that is drawn in tiles of 25 x 40.
class MultiPassRenderer : public GLTest {
protected:
    static constexpr int kWidth = 60, kHeight = 40, kTile = 25;

    void Draw(const std::string& graph, std::map<std::string, std::string> programs) {
        programs["v"] = kVertex;
        programs["graph.xml"] = "<graph><node name='quillmerePixels'/>" + graph + "</graph>";
        HostFiles::Serve(programs);
        auto loaded = QelMultiPassGraph::Load(HostFiles::Load, "graph.xml");
        ASSERT_TRUE(loaded);
        QelMultiPassRenderer renderer(HostFiles::Load, *std::move(loaded));

        uint8_t pixel = 0;
        fBuffer.pixels = &pixel;
        fBuffer.sceneSize = {kHeight, kWidth};
        fBuffer.tileRect = fBuffer.allTileRect = {0, 0, kHeight, kWidth};
        fCamera.SetViewParameters(fBuffer);
        QelMultiPassFrame frame;
        frame.camera = &fCamera;
        frame.buffer = &fBuffer;
        frame.window = {0, 0, kHeight, kWidth};
        frame.settings = &fSettings;
        frame.drawScene = [this](const QelGLCamera& camera, const QelRenderSettings&) {
            // Red grows with the column of the picture, green with its row.
            const QelRect tile = camera.GetTileRect();
            GLint viewport[4];
            glGetIntegerv(GL_VIEWPORT, viewport);
            EXPECT_EQ(viewport[2], tile.right - tile.left);
            ++fSceneDraws;
            glEnable(GL_SCISSOR_TEST);
            for (int y = 0; y < kHeight; ++y)
                for (int x = 0; x < kWidth; ++x) {
                    glScissor(viewport[0] + x - tile.left, viewport[1] + y - tile.top, 1, 1);
                    glClearColor(float(x) / 255, float(y) / 255, 0, 1);
                    glClear(GL_COLOR_BUFFER_BIT);
                }
            glDisable(GL_SCISSOR_TEST);
        };
        frame.getPenTexture = [] { return kQelGLNoObject; };

        const QelGLTexture2D colors(GL_RGBA8, kWidth, kHeight);
        const QelGLFramebuffer framebuffer;
        framebuffer.bind();
        framebuffer.attachTexture2D(colors);
        glViewport(0, 0, kWidth, kHeight);
        glClearColor(0, 0, 0, 0);
        glClear(GL_COLOR_BUFFER_BIT);
        for (int left = 0; left < kWidth; left += kTile)
            renderer.Render(frame, {0, left, kHeight, left + kTile});
        fPixels.resize(kWidth * kHeight);
        glReadPixels(0, 0, kWidth, kHeight, GL_RGBA, GL_UNSIGNED_BYTE, fPixels.data());
        framebuffer.unbind();
    }

    // `colorOf` is the GLSL value that fills a view.
    template <class ColorOf>
    void DrawEightViews(ColorOf colorOf) {
        std::string views = "<kernel name='mix'><shader type='alioscopy'/>";
        std::string nodes =
            "<node name='mix' kernel='mix'/>" + Connect("mix", "quillmerePixels", "x");
        std::map<std::string, std::string> programs;
        for (int view = 0; view < 8; ++view) {
            const std::string name = "view" + std::to_string(view + 1);
            views += Input(name, "views", view);
            nodes += Custom("draw" + name, "") + Connect("draw" + name, "mix", name);
            programs["draw" + name] = "void main() { gl_FragColor = " + colorOf(view) + "; }";
        }
        Draw(views + "</kernel>" + nodes, programs);
    }

    struct Pixel {
        uint8_t r, g, b, a;
    };
    Pixel At(int x, int y) const { return fPixels[size_t(y * kWidth + x)]; }

    QelDrawBuffer fBuffer{};
    QelRenderSettings fSettings{};
    QelGLCamera fCamera;
    std::vector<Pixel> fPixels;
    int fSceneDraws = 0;
};

const std::string kScene =
    "<kernel name='draw'><shader type='standard'/></kernel>"
    "<node name='scene' kernel='draw'/>";

TEST_F(MultiPassRenderer, HandsPicturesFromNodeToNodeWithoutSeams) {
    Draw(kScene + Custom("add", Input("a", "ta") + Input("b", "tb", 1)) +
             Custom("blue", Input("a", "tc")) + Connect("scene", "add", "a") +
             Connect("scene", "blue", "a") + Connect("blue", "add", "b") +
             Connect("add", "quillmerePixels", "x"),
         {{"add",
           "uniform sampler2D ta, tb; void main() { gl_FragColor = vec4(texture2D(ta, "
           "gl_TexCoord[0].xy).rg, texture2D(tb, vec2(gl_TexCoord[0].x, 0.5 + 0.5 * "
           "gl_TexCoord[0].y)).b, 1.0); }"},
          {"blue",
           "uniform sampler2D tc; void main() { gl_FragColor = vec4(0.0, 0.0, "
           "texture2D(tc, gl_TexCoord[0].xy).r, 1.0); }"}});
    EXPECT_EQ(fSceneDraws, 2 * 3) << "once for each output and tile";
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x) {
            ASSERT_NEAR(At(x, y).r, x, 1) << x << ", " << y;
            ASSERT_NEAR(At(x, y).g, y, 1);
            ASSERT_NEAR(At(x, y).b, x, 1);
        }
}

TEST_F(MultiPassRenderer, DrawsWithoutThePicturesThatNobodyGives) {
    Draw(kScene + Custom("add", Input("a", "t") + Input("unused", "u")) +
             Connect("scene", "add", "a") + Connect("add", "quillmerePixels", "x"),
         {{"add",
           "uniform sampler2D t, u; void main() { vec2 at = gl_TexCoord[0].xy; gl_FragColor = "
           "vec4(texture2D(t, at).r, texture2D(u, at).r, 0.0, 1.0); }"}});
    EXPECT_NEAR(At(30, 20).r, 30, 1);
    EXPECT_EQ(At(30, 20).g, 0);
}

// Each program has its picture to itself, however they call their samplers.
TEST_F(MultiPassRenderer, KeepsPicturesOfSamplersWithOneNameApart) {
    const auto copy = [](const char* channels) {
        return std::string("uniform sampler2D t; void main() { gl_FragColor = vec4(") + channels +
               "); }";
    };
    const std::string color = "texture2D(t, gl_TexCoord[0].xy)";
    Draw(kScene + Custom("first", Input("a", "t")) + Custom("second", Input("a", "t")) +
             Custom("other", Input("a", "t")) + Custom("add", Input("a", "u") + Input("b", "v")) +
             Connect("scene", "first", "a") + Connect("first", "second", "a") +
             Connect("scene", "other", "a") + Connect("second", "add", "a") +
             Connect("other", "add", "b") + Connect("add", "quillmerePixels", "x"),
         {{"first", copy((color + ".rrr * 2.0, 1.0").c_str())},
          {"second", copy((color + ".rrr * 2.0, 1.0").c_str())},
          {"other", copy((color + ".ggg, 1.0").c_str())},
          {"add",
           "uniform sampler2D u, v; void main() { gl_FragColor = vec4(texture2D(u, "
           "gl_TexCoord[0].xy).r, texture2D(v, gl_TexCoord[0].xy).r, 0.0, 1.0); }"}});
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x) {
            ASSERT_NEAR(At(x, y).r, 4 * x, 3) << x << ", " << y;
            ASSERT_NEAR(At(x, y).g, y, 1) << x << ", " << y;
        }
}

TEST_F(MultiPassRenderer, TellsProgramsWhereTheyAre) {
    fSettings.lineWidth = 0.5f;
    fSettings.edgeColor = {0, 1, 0};
    fSettings.render_edges = 1;
    Draw(Custom("place", "") + Connect("place", "quillmerePixels", "x"),
         {{"place",
           "uniform mat4 qel_TileUVToDocumentUV; uniform vec4 qel_LineColorOpacity; uniform float "
           "qel_LineWidth; void main() { vec4 p = qel_TileUVToDocumentUV * vec4(gl_TexCoord[0].xy, "
           "0.0, 1.0); gl_FragColor = vec4(p.x, p.y * qel_LineColorOpacity.y, qel_LineWidth, "
           "qel_LineColorOpacity.a); }"}});
    EXPECT_NEAR(At(0, 0).r, 2, 2);
    EXPECT_NEAR(At(59, 20).r, 253, 2);
    EXPECT_NEAR(At(30, 20).r, 129, 2);
    EXPECT_NEAR(At(30, 39).g, 252, 2);
    EXPECT_NEAR(At(30, 39).b, 128, 1);
    EXPECT_EQ(At(30, 39).a, 255);
}

// Neighbouring colours come from neighbouring views, and each row begins with the one before.
TEST_F(MultiPassRenderer, MixesEightViews) {
    DrawEightViews(
        [](int view) { return "vec4(vec3(" + std::to_string(view) + ".0 / 255.0), 1.0)"; });
    for (const auto& [x, y] : {std::pair{0, 0}, {1, 0}, {0, 1}, {31, 17}, {59, 39}}) {
        const int first = (3 * x - y + 64) % 8;
        EXPECT_EQ(At(x, y).r, first) << x << ", " << y;
        EXPECT_EQ(At(x, y).g, (first + 1) % 8);
        EXPECT_EQ(At(x, y).b, (first + 2) % 8);
        EXPECT_EQ(At(x, y).a, 255);
    }
}

TEST_F(MultiPassRenderer, KeepsShadowsClearInEightViews) {
    DrawEightViews([](int) { return std::string("vec4(0.0, 0.0, 0.0, 0.4)"); });
    EXPECT_EQ(At(31, 17).a, 102);
}

// One that is connected straight to the result shows the scene once, not once in each tile.
TEST_F(MultiPassRenderer, ShowsTheSceneItself) {
    Draw(kScene + Connect("scene", "quillmerePixels", "x"), {});
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x) {
            ASSERT_EQ(At(x, y).r, x) << x << ", " << y;
            ASSERT_EQ(At(x, y).g, y);
        }
}

// Both files call their entry "main", and declare a struct of their own by the same name.
TEST_F(MultiPassRenderer, KeepsTheFilesOfACgProgramApart) {
    Draw(
        "<kernel name='k'><shader type='custom' api='cg' vertexFileName='v.cg' "
        "fragmentFileName='f.cg'/></kernel><node name='n' kernel='k'/>" +
            Connect("n", "quillmerePixels", "x"),
        {{"v.cg",
          "struct Data { float4 place : POSITION; }; Data main(float4 place : POSITION) { Data d; "
          "d.place = place; return d; }"},
         {"f.cg",
          "struct Data { float4 color : COLOR; }; Data main() { Data d; d.color = float4(0, 1, 0, "
          "1); return d; }"}});
    EXPECT_EQ(At(30, 20).g, 255);
}

TEST_F(MultiPassRenderer, TellsWhichPictureAProgramDoesNotRead) {
    const ReportedMessages log(&QelXMLLogPrint);
    Draw(kScene + Custom("plain", Input("i", "unknown")) + Connect("scene", "plain", "i") +
             Connect("plain", "quillmerePixels", "x"),
         {{"plain", "void main() { gl_FragColor = vec4(1.0); }"}});
    EXPECT_EQ(log.Count("ERROR! Cannot find a shader parameter unknown!"), 3) << "in each tile";
    EXPECT_EQ(At(10, 10).a, 255);
}

TEST_F(MultiPassRenderer, ChecksWhatItDrawsInto) {
    const QelGLTexture2D colors(GL_RGBA8, 16, 16);
    const QelGLFramebuffer framebuffer;
    framebuffer.bind();
    framebuffer.attachTexture2D(colors);
    EXPECT_TRUE(QelHasChannelBits(8));
    EXPECT_FALSE(QelHasChannelBits(16));
    framebuffer.unbind();
    for (const auto precision : {QelMultiPassPrecision::kFloat16, QelMultiPassPrecision::kFloat32})
        EXPECT_NO_THROW(QelMultiPassCanvas({"depth", precision, 2}));
}

TEST_F(MultiPassRenderer, EndsOnCirclesAndMissingPrograms) {
    Draw(Custom("a", Input("i", "ta")) + Custom("b", Input("i", "tb")) + Connect("a", "b", "i") +
             Connect("b", "a", "i") + Connect("b", "quillmerePixels", "x"),
         {{"a", "void main() { gl_FragColor = vec4(1.0); }"}});
    EXPECT_EQ(At(10, 10).a, 0);
}

} // namespace
