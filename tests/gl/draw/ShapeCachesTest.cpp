#include "gl/draw/GLFlatTriangleCache.h"
#include "gl/draw/GLLineCache.h"
#include "gl/draw/GLTexturedTriangleCache.h"
#include "gl/draw/GLTriangleCache.h"
#include "gl/draw/QelGLUIDrawableCollection.h"
#include "gl/raster/QelSimpleRasterizer.h"
#include "gl/textures/QelHostImage.h"
#include "gl/textures/QelTextureUpload.h"
#include "tests/gl/CallCounter.h"
#include "tests/gl/Canvas.h"

namespace {

const float4 kRed(1, 0, 0, 1), kGreen(0, 1, 0, 1), kBlue(0, 0, 1, 1);
const QelSSEMatrix kStill = QelSSEMatrix::Identity();

// The colour as one digit for each channel: 1 where it is there.
int At(const Canvas& canvas, float x, float y) {
    const float4 color = canvas.At(x, y);
    return 100 * (color.x > 0.5f) + 10 * (color.y > 0.5f) + (color.z > 0.5f);
}

TEST(ShapeCaches, DrawTheirTriangles) {
    Canvas canvas;
    GLTriangleCache shapes;
    const auto halved = QelSSEMatrix::Scaling(0.5f, 0.5f, 0.5f);
    shapes.AddRingSector(halved, QelSSEMatrix::Scaling(0.9f, 0.9f, 1), 0, 180, 10, kGreen);
    shapes.AddQuad(
        {{-0.4f, -0.9f, 0, 1}, {0.4f, -0.9f, 0, 1}, {0.4f, -0.5f, 0, 1}, {-0.4f, -0.5f, 0, 1}},
        kBlue);
    shapes.AddArrow(QelSSEMatrix::Scaling(0.45f, 0.45f, 1), {0.2f, 0.3f, 0.4f}, kRed);
    const auto check = [&] {
        canvas.Clear();
        shapes.Render();
        EXPECT_EQ(At(canvas, 0.5f, 0.85f), 10); // in the ring
        EXPECT_EQ(At(canvas, 0.5f, 0.65f), 0);  // in its hole
        EXPECT_EQ(At(canvas, 0.5f, 0.15f), 1);
        EXPECT_EQ(At(canvas, 0.55f, 0.51f), 100);
    };
    check();
    shapes.UploadStreams();
    check();
    canvas.Save("draw-shapes.png");

    // What comes later is drawn too, though the card doesn't have it.
    shapes.AddQuad({{-1, -1, 0, 1}, {1, -1, 0, 1}, {1, 1, 0, 1}, {-1, 1, 0, 1}}, kRed);
    glDisable(GL_DEPTH_TEST);
    shapes.Render();
    EXPECT_EQ(At(canvas, 0.5f, 0.65f), 100);
    shapes.Clear();
    canvas.Clear();
    shapes.Render();
    EXPECT_EQ(At(canvas, 0.5f, 0.65f), 0);
}

TEST(ShapeCaches, CutCirclesIntoPieces) {
    Canvas canvas;
    GLTriangleCache disc;
    const struct {
        int degrees;
        size_t triangles;
    } discs[] = {{10, 36}, {7, 51}, {3, 119}, {0, 0}};
    for (const auto& [degrees, triangles] : discs) {
        disc.Clear();
        disc.AddDisc(kStill, degrees, kRed);
        EXPECT_EQ(disc.VertexCount(), 3 * triangles) << degrees;
    }
    GLLineCache lines;
    lines.AddCircle(kStill, 10, kRed);
    EXPECT_EQ(lines.VertexCount(), 2 * 37u);
    lines.Clear();
    lines.AddArcBand(kStill, kStill, 0, 90, 10, kRed);
    EXPECT_EQ(lines.VertexCount(), 2 * 9u);
    lines.Clear();
    lines.AddArcBand(kStill, QelSSEMatrix::Scaling(2, 2, 1), 0, 90, 10, kRed);
    EXPECT_EQ(lines.VertexCount(), 2 * (2 * 9u + 2));
}

TEST(ShapeCaches, PutWedgesOnTheUnitCircle) {
    Canvas canvas;
    GLTriangleCache wedges;
    // Their tips are at half the picture's width from the middle, above and below.
    for (const float degrees : {90.0f, -90.0f})
        wedges.AddWedge(QelSSEMatrix::Scaling(0.5f, 0.5f, 0.5f), 0.4f, degrees, kRed);
    wedges.Render();
    for (const float side : {-1.0f, 1.0f}) {
        EXPECT_EQ(At(canvas, 0.5f, 0.5f + side * 0.24f), 0);
        EXPECT_EQ(At(canvas, 0.5f, 0.5f + side * 0.27f), 100);
        EXPECT_EQ(At(canvas, 0.5f, 0.5f + side * 0.41f), 100);
        EXPECT_EQ(At(canvas, 0.5f, 0.5f + side * 0.44f), 0);
    }
}

TEST(ShapeCaches, FindLinesByTheirTag) {
    Canvas canvas;
    GLLineCache lines;
    for (int i = 0; i < 6; ++i)
        lines.AddLine({float(i), 0, 0, 1}, {0, 1, 0, 1}, kRed, i % 2 ? 5 : 0);
    EXPECT_EQ(lines.GetLine(1, 5)->from.x, 3);
    EXPECT_EQ(lines.GetLine(4)->from.x, 4);
    EXPECT_FALSE(lines.GetLine(3, 5));
}

TEST(ShapeCaches, ShowATexture) {
    Canvas canvas;
    const uint8_t pixels[] = {0, 0, 255, 255, 0, 255, 0, 255}; // red, green
    QelHostImage image;
    image.pixels = pixels;
    image.width = image.rowPixels = 2;
    image.height = 1;
    uint32_t texture = QelUploadTexture(image);
    GLTexturedTriangleCache icon;
    icon.AddQuad({{-1, -1, 0, 1}, {1, -1, 0, 1}, {1, 1, 0, 1}, {-1, 1, 0, 1}},
                 {{0, 0}, {1, 0}, {1, 1}, {0, 1}});
    icon.UploadStreams();
    QelTexturedLook look;
    look.texture = texture;
    look.nearest = true;
    icon.Render(look);
    EXPECT_EQ(At(canvas, 0.2f, 0.5f), 100);
    EXPECT_EQ(At(canvas, 0.8f, 0.5f), 10);
    QelDeleteTexture(&texture);
}

TEST(Drawables, KeepTheirPlaceAndFadeBesideTheHoveredControl) {
    Canvas canvas;
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ZERO);
    QelGLUIDrawableCollection control;
    for (const int side : {-1, 1}) {
        GLTriangleElement& part = control.Triangles(side < 0 ? "left" : "right");
        EXPECT_FALSE(part.isBuilt);
        part.triangles.AddDisc(kStill, 10, kGreen);
        part.isBuilt = true;
        part.matrix = Translation({0.5f * float(side), 0, 0}) * Scaling({0.4f, 0.4f, 1});
        part.color = kRed;
        part.control = side;
    }
    GLLineElement& line = control.Lines("left"); // another piece
    line.lines.AddLine({-1, 0.9f, 0, 1}, {1, 0.9f, 0, 1}, kBlue);
    line.width = 8;
    EXPECT_EQ(&control.Triangles("left"), &control.Triangles("left"));
    EXPECT_TRUE(control.Triangles("left").isBuilt);

    control.DrawAll({.key = 1});
    canvas.Save("draw-control.png");
    EXPECT_NEAR(canvas.At(0.25f, 0.5f).x, 0.2f, 0.01f);
    EXPECT_NEAR(canvas.At(0.75f, 0.5f).x, 1, 0.01f);
    EXPECT_EQ(At(canvas, 0.5f, 0.95f), 1);
    EXPECT_TRUE(glIsEnabled(GL_DEPTH_TEST));
    control.ReleaseAll();
    EXPECT_FALSE(control.Triangles("left").isBuilt);
    control.ReleaseAll();
}

TEST(ShapeCaches, KeepFlatTrianglesSmall) {
    Canvas canvas;
    GLFlatTriangleCache faces;
    faces.AddTriangle({{0.1f, 0.1f}, {0.9f, 0.1f}, {0.1f, 0.9f}}, {255, 0, 0});
    faces.AddTriangle({{0.9f, 0.9f}, {0.9f, 0.2f}, {0.2f, 0.9f}}, {0, 1, 255});
    const auto check = [&] {
        canvas.Clear();
        faces.Render();
        EXPECT_EQ(At(canvas, 0.6f, 0.6f), 100); // the unit square is a quarter of the picture
        EXPECT_EQ(At(canvas, 0.9f, 0.9f), 1);
        EXPECT_NEAR(canvas.At(0.9f, 0.9f).y, 1 / 255.0f, 1e-6f);
        EXPECT_EQ(At(canvas, 0.3f, 0.3f), 0);
    };
    check();
    faces.UploadStreams();
    check();

    std::array<uint32_t, 64> pixels = {};
    QelDrawBuffer buffer = {};
    buffer.pixels = reinterpret_cast<uint8_t*>(pixels.data());
    buffer.sceneSize = {8, 8};
    buffer.tileRect = {0, 0, 8, 8};
    buffer.bitsPerPixel = 8;
    faces.Render(QelSimpleRasterizer(buffer));
    EXPECT_EQ(pixels[6 * 8 + 1], 0xFFFF0000); // the lower left, as 0xAARRGGBB
    EXPECT_EQ(pixels[1 * 8 + 6], 0xFF0001FF);
    EXPECT_EQ(pixels[0], 0u);
}

} // namespace
