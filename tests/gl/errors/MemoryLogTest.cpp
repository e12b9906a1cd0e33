#include "gl/errors/QelGLMemoryLog.h"

#include <GL/glew.h>

#include "gl/context/objects/QelGLUploads.h"
#include "tests/base/LogCapture.h"
#include "tests/gl/context/GLTest.h"

namespace {

bool gCardIsFull = false;

} // namespace

// In place of the driver's own, which never runs out of memory.
extern "C" GLboolean glAreTexturesResident(GLsizei, const GLuint*, GLboolean* resides) {
    if (gCardIsFull) *resides = GL_FALSE;
    return !gCardIsFull;
}

class MemoryLog : public GLTest {};

TEST_F(MemoryLog, WarnsOfATextureThatTheCardDoesNotKeep) {
    const LogCapture log;
    EXPECT_TRUE(QelGLCheckTextureResident(7));
    EXPECT_TRUE(log.IsEmpty());
    gCardIsFull = true;
    EXPECT_FALSE(QelGLCheckTextureResident(7));
    EXPECT_EQ(QelGLCheckAvailableVRAM(4), 0);
    gCardIsFull = false;
    EXPECT_TRUE(log.Contains("--- WARNING - Texture #7 is NOT RESIDENT!\n"));
}

TEST_F(MemoryLog, TellsWhatTheDriverKnows) {
    const LogCapture log;
    QelLogVRAMInfoATI();
    QelLogVRAMInfoNVX();
    EXPECT_EQ(glGetError(), GL_NO_ERROR) << "a card that doesn't know the query is no fault";
    const struct {
        const char *name, *extension;
    } queries[] = {{"GL_TEXTURE_FREE_MEMORY_ATI", "GL_ATI_meminfo"},
                   {"GL_GPU_MEMORY_INFO_TOTAL_AVAILABLE_MEMORY_NVX", "GL_NVX_gpu_memory_info"}};
    for (const auto& [name, extension] : queries) {
        const std::string text = log.Text(), line = text.substr(text.find(name));
        const std::string answer = line.substr(0, line.find('\n'));
        const char* expected = glewIsSupported(extension) ? " MB)" : " - QUERY FAILED!";
        EXPECT_NE(answer.find(expected), std::string::npos) << answer;
    }
}
