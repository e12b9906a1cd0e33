// What an OpenGL debugger shows of a frame.
#include <GL/glew.h>

#include <algorithm>
#include <utility>

#include "tests/engine/EngineStage.h"

namespace {

constexpr int kSide = 64;

std::vector<std::string> gGroups;
PFNGLPUSHDEBUGGROUPPROC gPushGroup;

void NoteGroup(GLenum source, GLuint id, GLsizei length, const char* name) {
    gGroups.emplace_back(name, size_t(length));
    gPushGroup(source, id, length, name);
}

} // namespace

TEST(GLDebugGroups, NameThePassesOfAFrame) {
    EngineStage stage(kSide, kSide);
    stage.DrawWithGL();
    stage.Settings().render_edges = 1;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE); // loads OpenGL's functions
    if (!GLEW_KHR_debug) GTEST_SKIP() << "The driver knows no groups";

    gPushGroup = std::exchange(glPushDebugGroup, NoteGroup);
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    glPushDebugGroup = gPushGroup;
    for (const char* name : {"Background", "Faces", "Lines"})
        EXPECT_EQ(std::ranges::count(gGroups, name), 1) << name;
}
