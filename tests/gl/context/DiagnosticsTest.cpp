#include "gl/errors/QelGLDiagnostics.h"

#include <GL/gl.h>
#include <gtest/gtest.h>

#include "tests/base/LogCapture.h"
#include "tests/gl/SurfacelessContext.h"

namespace {

TEST(GLErrorCheckpoint, LogsOneErrorAndGoesOn) {
    MakeContextWithoutSurface();
    const LogCapture log;
    QelGLErrorCheckpoint();
    EXPECT_EQ(log.Text(), "");

    glClear(GL_COLOR_BUFFER_BIT);
    QelGLErrorCheckpoint();
    const std::string incomplete = log.Text();
    EXPECT_NE(incomplete.find("DiagnosticsTest.cpp:"), std::string::npos);
    EXPECT_NE(incomplete.find("Error 1286 (0x506) 'Invalid Framebuffer Operation'"),
              std::string::npos);
    EXPECT_EQ(incomplete.find("QEL_ASSERT"), std::string::npos);

    glEnable(1);
    QelGLInitFailed = true;
    QelGLErrorCheckpoint();
    EXPECT_EQ(log.Text(), incomplete);
    QelGLInitFailed = false;
    QelGLErrorCheckpoint();
    EXPECT_NE(log.Text().find("Error 1280 (0x500) 'invalid enumerant'"), std::string::npos);
    EXPECT_NE(log.Text().find("OpenGL reports an error"), std::string::npos);
}

} // namespace
