// What an OpenGL debugger shows of a frame.
#include <GL/glew.h>

#include <algorithm>

#include "tests/engine/EngineStage.h"

namespace {

constexpr int kSide = 64;

std::vector<std::string> gGroups;

void NoteGroup(GLenum, GLenum type, GLuint, GLenum, GLsizei, const char* name, const void*) {
    if (type == GL_DEBUG_TYPE_PUSH_GROUP) gGroups.push_back(name);
}

// The engine's own context is current when it asks for its programs.
int16_t ServeAndListen(const char* name, void* buffer, uint32_t size) {
    glEnable(GL_DEBUG_OUTPUT);
    glEnable(GL_DEBUG_OUTPUT_SYNCHRONOUS);
    glDebugMessageCallback(NoteGroup, nullptr);
    return ServeShaderFile(name, buffer, size);
}

} // namespace

TEST(GLDebugGroups, NameThePassesOfAFrame) {
    EngineStage stage(kSide, kSide);
    stage.DrawWithGL();
    stage.Settings().render_edges = 1;

    stage.RenderState().shaderProviderFunction = ServeAndListen;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    if (!GLEW_KHR_debug) GTEST_SKIP() << "The driver knows no groups";
    for (const char* name : {"Background", "Faces", "Lines"})
        EXPECT_EQ(std::ranges::count(gGroups, name), 1) << name;
}
