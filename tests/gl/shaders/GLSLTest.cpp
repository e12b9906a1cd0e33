#include "gl/shaders/QelGLSL.h"

#include <GL/glew.h>

#include "base/QelPaths.h"
#include "gl/errors/QelGLNoObject.h"
#include "gl/shaders/QelGLProgram.h"
#include "records/engine/QelMarkerFiles.h"
#include "tests/base/LogCapture.h"
#include "tests/base/OwnFolder.h"
#include "tests/gl/context/GLTest.h"

namespace {

constexpr char kVertex[] = "void main() { gl_Position = gl_Vertex; }";
constexpr char kFragment[] = "void main() { gl_FragColor = vec4(1.0); }";

using GLSL = GLTest;

TEST_F(GLSL, LeavesNoShadersBehind) {
    uint32_t program = QelGLSLCreateProgram(kVertex, kFragment).value();
    ASSERT_TRUE(glIsProgram(program));
    GLuint shaders[2];
    glGetAttachedShaders(program, 2, nullptr, shaders);
    QelGLSLDeleteProgram(&program);
    EXPECT_EQ(program, kQelGLNoObject);
    EXPECT_FALSE(glIsShader(shaders[0]) || glIsShader(shaders[1]));
}

TEST_F(GLSL, AsksAgainOnlyWhenTheDriverHadNoRoom) {
    static int asked = 0;
    QelGLProgram program(kVertex, kFragment), refused("nonsense", kFragment);
    EXPECT_FALSE(refused.Prepare());
    const auto create = __glewCreateShader;
    __glewCreateShader = [](GLenum) -> GLuint {
        ++asked;
        return 0;
    };
    EXPECT_FALSE(refused.Prepare());
    EXPECT_FALSE(program.Prepare());
    EXPECT_EQ(asked, 1);
    __glewCreateShader = create;
    EXPECT_TRUE(program.Prepare());
}

TEST_F(GLSL, KeepsTheTextsOfFailingPrograms) {
    if (!RunsInOwnFolder()) return;
    const TemporaryHome home;
    char documents[kQelPathCapacity];
    QelGetDocumentsFolder(documents, sizeof(documents));
    const auto files = [&] {
        std::string report;
        for (const auto& entry : std::filesystem::directory_iterator(documents))
            if (entry.path().string().find("glsl_error_report") != std::string::npos)
                report += ReadFile(entry.path());
        return report;
    };
    ASSERT_TRUE(QelCreateHostFolderFile(kMarkerSaveLog));
    EXPECT_EQ(QelGLSLCreateProgram("void main() { nonsense; }", kFragment), kQelGLNoObject);
    EXPECT_NE(files().find("nonsense"), std::string::npos);
    EXPECT_NE(files().find("ERROR: Vertex compilation failed"), std::string::npos);

    const std::string before = files();
    uint32_t program = QelGLSLCreateProgram(kVertex, kFragment).value();
    EXPECT_EQ(files(), before);
    QelGLSLDeleteProgram(&program);
    QelDeleteFileUTF8(QelHostFolderFilePath(kMarkerSaveLog));
}

} // namespace
