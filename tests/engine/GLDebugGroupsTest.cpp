// What an OpenGL debugger shows of a frame.
#include <GL/glew.h>

#include <algorithm>

#include "gl/context/QelGLOffscreenContext.h"
#include "gl/context/QelGLSupports.h"
#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/context/objects/QelGLTexture.h"
#include "tests/engine/EngineStage.h"

namespace {

constexpr int kSide = 64;

void NoteGroup(GLenum, GLenum type, GLuint, GLenum, GLsizei, const char* name, const void* groups) {
    if (type == GL_DEBUG_TYPE_PUSH_GROUP)
        static_cast<std::vector<std::string>*>(const_cast<void*>(groups))->push_back(name);
}

} // namespace

TEST(GLDebugGroups, NameThePassesOfAFrame) {
    EngineStage stage(kSide, kSide);
    stage.DrawWithGL();
    stage.Settings().render_edges = 1;

    const QelGLOffscreenContext host;
    QelGLLoadFunctions();
    if (!GLEW_KHR_debug) GTEST_SKIP() << "The driver knows no groups";
    const QelGLTexture2D screen(GL_RGBA8, kSide, kSide);
    const QelGLFramebuffer framebuffer;
    framebuffer.bind();
    framebuffer.attachTexture2D(screen);
    std::vector<std::string> groups;
    glEnable(GL_DEBUG_OUTPUT);
    glEnable(GL_DEBUG_OUTPUT_SYNCHRONOUS);
    glDebugMessageCallback(NoteGroup, &groups);

    QelRenderState& state = stage.RenderState();
    stage.record->drawBuffer.pixels = nullptr;
    state.hostGLState = 1;
    state.screenBufferWidth = state.screenBufferHeight = kSide;
    state.viewRect = {0, 0, kSide, kSide};
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    for (const char* name : {"Background", "Faces", "Lines"})
        EXPECT_EQ(std::ranges::count(groups, name), 1) << name;
    GLint depth = 0;
    glGetIntegerv(GL_DEBUG_GROUP_STACK_DEPTH, &depth);
    EXPECT_EQ(depth, 1);
    glDebugMessageCallback(nullptr, nullptr);
    stage.engine.reset();
}
