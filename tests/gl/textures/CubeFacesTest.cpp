#include "gl/textures/QelCubeFaces.h"

#include "gl/textures/QelHostImage.h"
#include "math/QelVector.h"
#include "tests/gl/Canvas.h"

// A direction sees the same in OpenGL's cube as in the image.
TEST(CubeFaces, ShowTheSurroundingsInTheirDirections) {
    constexpr int kWidth = 512, kHeight = 256, kSize = 128;
    std::vector<uint8_t> pixels;
    for (int row = 0; row < kHeight; ++row) // red runs upwards, green to the right
        for (int column = 0; column < kWidth; ++column)
            pixels.insert(pixels.end(), {0, uint8_t(column / 2), uint8_t(row), 7});
    QelHostImage image;
    image.pixels = pixels.data();
    image.width = image.rowPixels = kWidth;
    image.height = kHeight;

    const Canvas canvas(8);
    glEnable(GL_TEXTURE_CUBE_MAP);
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(GL_TEXTURE_CUBE_MAP, filter, GL_NEAREST);
    for (int face = 0; face < 6; ++face)
        glTexImage2D(GL_TEXTURE_CUBE_MAP_POSITIVE_X + face, 0, GL_RGBA8, kSize, kSize, 0, GL_BGRA,
                     GL_UNSIGNED_BYTE, QelSphereMapToCubeFace(face, kSize, image).data());
    const struct {
        QelVector3 direction;
        float right, up; // in the image, 0 to 1
    } cases[] = {
        {{-1, 0, -0.02f}, 0.25f, 0.5f},   {{0.02f, 0, 1}, 0.5f, 0.5f},
        {{1, 0, 0.02f}, 0.75f, 0.5f},     {{-1, 0, -1}, 0.125f, 0.5f},
        {{1, 0, -1}, 0.875f, 0.5f},       {{-0.4f, 2, 0}, 0.25f, 0.937f},
        {{0.4f, -2, 0}, 0.75f, 0.063f},   {{-1, 1, -0.02f}, 0.25f, 0.75f},
        {{-1, -0.5f, -1}, 0.125f, 0.39f},
    };
    glDisable(GL_DEPTH_TEST);
    for (const auto& [direction, right, up] : cases) {
        glBegin(GL_QUADS);
        for (const auto& [x, y] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}) {
            glTexCoord3fv(&direction.x);
            glVertex2i(x, y);
        }
        glEnd();
        const float4 seen = canvas.At(0.5f, 0.5f);
        EXPECT_NEAR(seen.y, right, 0.02f) << direction.x << direction.y << direction.z;
        EXPECT_NEAR(seen.x, up, 0.02f) << direction.x << direction.y << direction.z;
        EXPECT_EQ(seen.w, 1);
    }
    EXPECT_EQ(QelSphereMapToCubeFace(4, 1, image).size(), 4);
    EXPECT_TRUE(QelSphereMapToCubeFace(6, 8, image).empty());
}
