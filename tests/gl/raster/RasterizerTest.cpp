#include "gl/raster/QelSimpleRasterizer.h"

#include <cmath>
#include <vector>

#include "gl/raster/QelPaintSource.h"
#include "gl/raster/QelUVFragments.h"
#include "math/matrix/QelMatrix.h"

namespace {

using Vertex = QelRasterVertex<1>;

// A canvas of 4-byte pixels that counts how often each is drawn.
class Canvas {
public:
    Canvas(int width, int height, QelRect tile)
        : fTile(tile), fPixels(size_t((tile.right - tile.left) * (tile.bottom - tile.top))) {
        fBuffer.pixels = reinterpret_cast<uint8_t*>(fPixels.data());
        fBuffer.sceneSize = {height, width};
        fBuffer.tileRect = tile;
        fBuffer.bitsPerPixel = 8;
    }
    Canvas(int width, int height) : Canvas(width, height, {0, 0, height, width}) {}

    void Draw(std::vector<Vertex> corners) {
        QelSimpleRasterizer(fBuffer).Draw(std::span<const Vertex>(corners), Count);
    }
    void DrawAll(const std::vector<std::vector<Vertex>>& polygons) {
        const QelSimpleRasterizer rasterizer(fBuffer);
        for (const auto& corners : polygons)
            rasterizer.Draw(std::span<const Vertex>(corners), Count);
    }

    void DrawLine(const Vertex& from, const Vertex& to, float width) {
        QelSimpleRasterizer(fBuffer).DrawLine(from, to, width, Count);
    }
    void Fill(uint32_t color) { QelSimpleRasterizer(fBuffer).Fill(color); }
    void ShowCoordinates(std::vector<Vertex> corners) {
        QelSimpleRasterizer(fBuffer).Draw(std::span<const Vertex>(corners), QelWriteCoordinates);
    }

    uint32_t At(int x, int y) const {
        return fPixels[size_t((y - fTile.top) * (fTile.right - fTile.left) + x - fTile.left)];
    }
    uint32_t Sum() const {
        uint32_t sum = 0;
        for (uint32_t pixel : fPixels)
            sum += pixel;
        return sum;
    }
    const std::vector<uint32_t>& Pixels() const { return fPixels; }

private:
    static void Count(const std::array<float4, 1>&, uint8_t* pixel) {
        ++*reinterpret_cast<uint32_t*>(pixel);
    }

    QelRect fTile;
    std::vector<uint32_t> fPixels;
    QelDrawBuffer fBuffer{};
};

Vertex At(float u, float v) { return {u, v, {float4(0, 0, 0, 0)}}; }

TEST(Rasterizer, CoversTheColumnsRightOfAnEdge) {
    Canvas canvas(4, 1);
    canvas.Draw({At(0.5f, 0), At(1, 0), At(1, 1), At(0.5f, 1)});
    EXPECT_EQ(canvas.Pixels(), (std::vector<uint32_t>{0, 0, 1, 1}));
}

TEST(Rasterizer, FillsNeighboursWithoutGapsOrOverlap) {
    // A fan round a point inside the square, in both turning directions.
    for (const bool reversed : {false, true}) {
        Canvas canvas(61, 47);
        std::vector<std::vector<Vertex>> fan;
        const auto rim = [](int i) {
            const float angle = float(i) * 2 * float(M_PI) / 17;
            return At(0.5f + 2 * std::cos(angle), 0.5f + 2 * std::sin(angle));
        };
        for (int i = 0; i < 17; ++i) {
            const int j = (i + 1) % 17;
            fan.push_back({At(0.37f, 0.61f), rim(reversed ? j : i), rim(reversed ? i : j)});
        }
        canvas.DrawAll(fan);
        for (uint32_t pixel : canvas.Pixels())
            ASSERT_EQ(pixel, 1u);
    }
}

TEST(Rasterizer, DrawsATileAsItIsInTheWholePicture) {
    const std::vector<Vertex> corners = {At(0.1f, 0.05f), At(0.95f, 0.4f), At(0.3f, 0.9f)};
    Canvas whole(50, 40), tile(50, 40, {13, 7, 31, 38});
    whole.Draw(corners);
    tile.Draw(corners);
    for (int y = 13; y < 31; ++y)
        for (int x = 7; x < 38; ++x)
            ASSERT_EQ(tile.At(x, y), whole.At(x, y)) << x << ", " << y;
}

TEST(Rasterizer, FillsItsTile) {
    constexpr uint32_t kFlatNormal = 0xFF7F7FFF;
    Canvas tile(9, 9, {2, 3, 4, 6});
    tile.Fill(kFlatNormal);
    EXPECT_EQ(tile.Pixels(), std::vector<uint32_t>(6, kFlatNormal));
}

TEST(Rasterizer, SurvivesWhatIsNoPolygon) {
    const float huge = 1e9f, nan = std::nanf("");
    Canvas canvas(16, 16);
    canvas.Draw({At(0, 0), At(1, nan), At(1, 1)});
    canvas.Draw({At(0, 0), At(1, 1)});
    canvas.Draw(std::vector<Vertex>(9, At(0.5f, 0.5f)));
    // Its slopes overflow.
    canvas.Draw({At(3e38f, 0.9f), At(-3e38f, 0.1f), At(0.5f, 0)});
    EXPECT_EQ(canvas.Sum(), 0u);
    canvas.Draw({At(-huge, -huge), At(huge, -huge), At(0.5f, huge)});
    EXPECT_EQ(canvas.Sum(), 256u);
}

TEST(Rasterizer, DrawsLinesAsWideInEveryDirection) {
    Canvas canvas(40, 20);
    canvas.DrawLine(At(0.25f, 0.5f), At(0.75f, 0.5f), 4);
    EXPECT_EQ(canvas.Sum(), 20u * 4);
    EXPECT_EQ(canvas.At(20, 8), 1u);
    EXPECT_EQ(canvas.At(20, 7), 0u);
    canvas.DrawLine(At(0.5f, 0.75f), At(0.5f, 0.25f), 4);
    EXPECT_EQ(canvas.Sum(), 10u * 4);
    EXPECT_EQ(canvas.At(18, 10), 1u);
    EXPECT_EQ(canvas.At(17, 10), 0u);
    canvas.DrawLine(At(0.5f, 0.5f), At(0.5f, 0.5f), 4);
    EXPECT_EQ(canvas.Sum(), 0u) << "a point";
}

TEST(Rasterizer, DrawsWhereAMatrixPutsTheCorners) {
    // Mirrors u, and halves both by w.
    const QelSSEMatrix m(QelMatrix{{-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2}});
    Canvas canvas(4, 4);
    canvas.Draw({m * At(0, 0), m * At(0.5f, 0), m * At(0.5f, 2), m * At(0, 2)});
    EXPECT_EQ(canvas.Sum(), 4u);
    EXPECT_EQ(canvas.At(1, 0), 1u);
}

TEST(Rasterizer, ShowsTheCoordinatesOfAMap) {
    const auto corner = [](float u, float v) { return Vertex{u, v, {float4(u, v, 0, 0)}}; };
    Canvas canvas(2, 2);
    canvas.ShowCoordinates({corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1)});
    EXPECT_EQ(canvas.Pixels(),
              (std::vector<uint32_t>{0xFF40BF00, 0xFFBFBF00, 0xFF404000, 0xFFBF4000}));
}

// An 8 x 8 stroke of half-opaque red whose left half shows face 7 and whose right half face 9.
class Stroke : public testing::Test {
protected:
    Stroke() : fPixels(64, 0x800000FFu), fFaceIDs(64 * 4) {
        fBuffer.pixels = reinterpret_cast<uint8_t*>(fPixels.data());
        fBuffer.tileRect = {0, 0, 8, 8};
        fBuffer.bitsPerPixel = 8;
        for (int i = 0; i < 256; ++i)
            fFaceIDs[size_t(i)] = 0xFF000000u + (i % 16 < 8 ? 7 : 9);
    }

    uint32_t Painted(float u, float v, float share, uint32_t face, float scale = 2) {
        QelPaintSource paint(fBuffer, fFaceIDs.data(), scale);
        const uint32_t word = 0xFF000000u + face;
        paint.SetFaces([=](uint32_t shown) { return shown == word; });
        uint32_t pixel = 0;
        paint.Write(float4(u * 3, v * 3, 3, share), reinterpret_cast<uint8_t*>(&pixel));
        return pixel;
    }

    std::vector<uint32_t> fPixels, fFaceIDs;
    QelDrawBuffer fBuffer{};
};

TEST_F(Stroke, SticksToTheFaceThatItsPixelsShow) {
    EXPECT_EQ(Painted(0.2f, 0.5f, 1, 7), 0x800000FFu);
    EXPECT_EQ(Painted(0.2f, 0.5f, 0.5f, 7), 0x400000FFu) << "part of the paint sticks";
    EXPECT_EQ(Painted(0.2f, 0.5f, 1, 9), 0u) << "another face's pixel";
    EXPECT_EQ(Painted(0.9f, 0.5f, 1, 9), 0x800000FFu);
    EXPECT_EQ(Painted(-0.1f, 0.5f, 1, 7), 0u) << "outside";
    EXPECT_EQ(Painted(std::nanf(""), 0.5f, 1, 7), 0u);
    EXPECT_EQ(Painted(0.2f, 0.5f, 1, 7, 0.01f), 0u) << "ids too small for a single pixel";
}

// Mirrored halves of a model share their pixels, and a soft brush reaches both.
TEST_F(Stroke, LeavesStrongerPaintAlone) {
    const uint32_t word = 0xFF000007u;
    for (const bool strongFirst : {false, true}) {
        QelPaintSource paint(fBuffer, fFaceIDs.data(), 2);
        paint.SetFaces([=](uint32_t shown) { return shown == word; });
        uint32_t pixel = 0;
        for (const float share : {strongFirst ? 1 : 0.25f, strongFirst ? 0.25f : 1})
            paint.Write(float4(0.2f, 0.5f, 1, share), reinterpret_cast<uint8_t*>(&pixel));
        EXPECT_EQ(pixel, 0x800000FFu);
    }
}

TEST_F(Stroke, TakesAllFacesUntilItKnowsThem) {
    const uint32_t word = 0xFF000009u;
    QelPaintSource paint(fBuffer, nullptr, 1);
    uint32_t pixel = 0;
    const auto write = [&] {
        return paint.Write(float4(0.2f, 0.5f, 1, 1), reinterpret_cast<uint8_t*>(&pixel));
    };
    EXPECT_TRUE(write());
    paint.SetFaces([=](uint32_t shown) { return shown == word; });
    EXPECT_FALSE(write());
}

TEST(PaintSource, SticksToNothingWhenTheFaceMapIsEmpty) {
    std::vector<uint32_t> pixels(400, 0xFF0000FFu);
    QelDrawBuffer stroke{};
    stroke.pixels = reinterpret_cast<uint8_t*>(pixels.data());
    stroke.tileRect = {0, 0, 20, 20};
    stroke.bitsPerPixel = 8;
    const uint32_t word = 0xFF000007u;
    const std::vector<uint32_t> faceIDs(1, word);
    for (const float scale : {0.02f, 0.05f}) { // 20 * 0.02 rounds to no pixel at all
        QelPaintSource paint(stroke, faceIDs.data(), scale);
        paint.SetFaces([=](uint32_t shown) { return shown == word; });
        uint32_t pixel = 0;
        EXPECT_EQ(paint.Write(float4(0.5f, 0.5f, 1, 1), reinterpret_cast<uint8_t*>(&pixel)),
                  scale > 0.03f);
    }
}

TEST(UVFragments, AgreeOnTheFlatNormal) {
    QelUVNormalMap shading;
    shading.bumpMatrix = shading.normalMatrix = {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}};
    EXPECT_EQ(shading.Shade(float4(0.5f, 0.5f, 1, 0), float4(1, 0, 0, 0), float4(0, 1, 0, 0)),
              0xFF7F7FFEu);
}

TEST(UVFragments, LayTheMapOverTheBaseColor) {
    uint32_t pixels[4] = {0xFF102030, 0xFF102030, 0x00102030, 0x00102030};
    QelDrawBuffer image{};
    image.pixels = reinterpret_cast<uint8_t*>(pixels);
    image.tileRect = {0, 0, 2, 2};
    QelUVUnlitTexture shading{.texture = QelSimpleTextureSampler(image),
                              .baseColor = float4(200, 100, 0, 255)};
    EXPECT_EQ(shading.Shade(float4(0, 0, 1, 0)), 0xFF102030u);
    EXPECT_EQ(shading.Shade(float4(0, 1, 1, 0)), 0xFFC76300u) << "the base colour shows through";
    shading.asOpacity = true;
    EXPECT_EQ(shading.Shade(float4(0, 0, 1, 0)), 0xFFC86400u);
}

} // namespace
