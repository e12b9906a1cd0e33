#include "gl/camera/QelGLLookAt.h"

#include <gtest/gtest.h>

#include "gl/context/objects/QelGLOcclusionQuery.h"
#include "tests/gl/Canvas.h"

namespace {

// A square of a quarter of the picture, between the viewer and another one.
TEST(LookAt, ShowsThingsFromThere) {
    Canvas canvas;
    const auto count = [&](const QelVector3& eye, const QelVector3& up) {
        glMatrixMode(GL_PROJECTION);
        glLoadIdentity();
        glOrtho(-1, 1, -1, 1, 0, 10);
        glMatrixMode(GL_MODELVIEW);
        glLoadIdentity();
        QelGLMultLookAt(eye, {3, 0, 0}, up);
        canvas.Clear();
        return QelCountVisibleSamples([] { glRectf(2.5f, -0.25f, 3.5f, 0.25f); });
    };
    EXPECT_EQ(count({3, 0, 5}, {0, 1, 0}), 128 * 64);
    EXPECT_GT(canvas.At(0.7f, 0.5f).x, 0.5f);
    EXPECT_LT(canvas.At(0.5f, 0.7f).x, 0.5f);
    EXPECT_EQ(count({3, 0, 5}, {1, 0, 0}), 128 * 64);
    EXPECT_LT(canvas.At(0.7f, 0.5f).x, 0.5f);
    EXPECT_EQ(count({3, 5, 0}, {0, 0, 1}), 0); // edge-on
}

TEST(VisibleSamples, LeaveOutWhatIsHidden) {
    const Canvas canvas;
    glRectf(-1, -1, 0, 1);
    const auto count = [](float depth) {
        return QelCountVisibleSamples([depth] {
            glBegin(GL_QUADS);
            for (const auto& [x, y] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, 1}})
                glVertex3f(float(x), float(y), depth);
            glEnd();
        });
    };
    EXPECT_EQ(count(0.5f), 256 * 128); // behind the left half
    EXPECT_EQ(count(-0.5f), 256 * 256);
    EXPECT_THROW(QelCountVisibleSamples([] { throw 1; }), int);
    EXPECT_EQ(count(-0.6f), 256 * 256);
}

} // namespace
