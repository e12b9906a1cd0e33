#include "gl/passes/view/QelShowTexture.h"

#include "gl/errors/QelGLNoObject.h"
#include "tests/gl/Canvas.h"

TEST(ShowTexture, FillsTheViewportWhateverIsSet) {
    const Canvas canvas(16);
    GLuint texture = 0;
    const uint8_t pixels[] = {255, 0, 0, 255, 0, 255, 0, 255}; // red, then green
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(GL_TEXTURE_2D, filter, GL_NEAREST);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 2, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, pixels);

    glColorMask(GL_FALSE, GL_TRUE, GL_FALSE, GL_TRUE);
    glEnable(GL_CULL_FACE);
    glCullFace(GL_FRONT_AND_BACK);
    glEnable(GL_BLEND);
    glBlendFunc(GL_ZERO, GL_ZERO);
    glMatrixMode(GL_MODELVIEW);
    glTranslatef(5, 5, 5);
    QelShowTexture(texture);
    EXPECT_TRUE(canvas.At(0.25f, 0.5f).x == 1 && canvas.At(0.25f, 0.5f).y == 0);
    EXPECT_TRUE(canvas.At(0.75f, 0.5f).x == 0 && canvas.At(0.75f, 0.5f).y == 1);
    float matrix[16];
    glGetFloatv(GL_MODELVIEW_MATRIX, matrix);
    EXPECT_EQ(matrix[12], 5);
    EXPECT_TRUE(glIsEnabled(GL_CULL_FACE));

    QelShowTexture(kQelGLNoObject);
    const float4 red = canvas.At(0.75f, 0.5f);
    EXPECT_TRUE(red.x == 1 && red.y == 0 && red.z == 0 && red.w == 1);
    const char* colors[] = {"000", "001", "010", "011", "100", "101", "110", "111", "000"};
    for (int view = 0; view < 9; view++) {
        QelDrawDebugQuad(view);
        const float4 seen = canvas.At(0.1f, 0.9f);
        std::string color;
        for (const float channel : {seen.x, seen.y, seen.z})
            color += channel == 1 ? '1' : '0';
        EXPECT_EQ(color, colors[view]) << view;
    }
    glDeleteTextures(1, &texture);
}
