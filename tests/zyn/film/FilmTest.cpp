#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <functional>
#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "../CountingAllocator.h"
#include "../ExpectNear.h"
#include "host/images/PngFile.h"
#include "zyn/context/ObjectFactory.h"
#include "zyn/film/FilmBoxFilter1x1Inc.h"

namespace {

using namespace ZYN;

constexpr const char* kFilms[] = {"FilmBoxFilter1x1",     "FilmBoxFilter1x1Inc",
                                  "FilmBoxFilter2x2",     "FilmBoxFilter2Nx2N",
                                  "FilmMitchellFilter8x", "FilmMitchellFilterNxM"};

Ref<Film> CreateFilm(const char* name) {
    return Ref<Film>(ObjectFactory().createOfType(name, Film::staticType()));
}

// What a sample sees at a place of the image, 0 to 1 across it.
using Scene = std::function<ShadedColor(float x, float y, int view)>;

struct Image {
    int mnWidth, mnHeight;
    std::vector<float4> mPixels;

    const float4& at(int x, int y) const { return mPixels[y * mnWidth + x]; }
};

// Renders one pass with one of two threads, as a renderer does.
Image Render(Film* film, int width, int height, const Scene& scene, int views = 1,
             bool sideBySide = false, int thread = 0) {
    constexpr int kTile = FilmFilter::kTileSize;
    Image image{width, height, std::vector(width * height, float4(NAN))};
    film->prepare(2, width, height, views, sideBySide);
    FilmFilter& filter = *film->filterForThread(thread);
    for (int y0 = 0; y0 < height; y0 += kTile) {
        for (int x0 = 0; x0 < width; x0 += kTile) {
            const IRect2D tile = filter.clipToRegionA({x0, y0, kTile, kTile});
            filter.beginTile(x0, y0);
            RayPacket4 packet;
            packet.mSampleValues = float4(0.0f);
            for (bool more = true; more;) {
                int x, y;
                filter.getPacketPixel(&x, &y);
                for (int view = 0; view < views; ++view) {
                    if (!(more = filter.nextPacket(&packet, x, y, view))) break;
                    if (!filter.packetInView(x, y, view)) continue;
                    for (int i = 0; i < 4; ++i)
                        packet.mResults[i] = scene(packet.mFilmX[i], packet.mFilmY[i], view);
                    filter.addPacket4(x, y, packet, view, 0);
                }
            }
            filter.normalise();
            const int stride = filter.getPixelStride() / sizeof(float4);
            for (int y = tile.mnY; y < tile.bottom(); ++y)
                for (int x = tile.mnX; x < tile.right(); ++x)
                    image.mPixels[y * width + x] = filter.getPixels(0)[(y - y0) * stride + x - x0];
        }
    }
    return image;
}

std::string Place(const char* film, int x, int y) {
    return std::string(film) + " at " + std::to_string(x) + ", " + std::to_string(y);
}

TEST(Film, ShowsAFlatBackgroundAsItIs) {
    const float4 color(0.2f, 0.5f, 1.5f, 1);
    for (const char* name : kFilms) {
        const Ref<Film> film = CreateFilm(name);
        for (const auto& [width, height] : {std::pair{1, 1}, {16, 16}, {37, 21}, {50, 3}}) {
            const Image image = Render(film.get(), width, height, [&](float, float, int) {
                return ShadedColor::fromRGBA(color);
            });
            for (int y = 0; y < height; ++y)
                for (int x = 0; x < width; ++x)
                    ExpectNear(image.at(x, y), color, 1e-4f, Place(name, x, y));
        }
    }
}

// How far, in pixels, the picture may lie from where the pixels are.
TEST(Film, ShowsThingsWhereTheyAre) {
    constexpr int kWidth = 1501, kHeight = 3;
    const struct {
        const char* mpFilm;
        float mfTolerance;
    } cases[] = {{"FilmBoxFilter1x1", 0.01f},     {"FilmBoxFilter2x2", 0.01f},
                 {"FilmBoxFilter2Nx2N", 0.01f},   {"FilmMitchellFilter8x", 0.2f},
                 {"FilmMitchellFilterNxM", 0.1f}, {"FilmBoxFilter1x1Inc", 1.01f}};
    for (const auto& test : cases) {
        const Image image = Render(
            CreateFilm(test.mpFilm).get(), kWidth, kHeight,
            [](float x, float y, int) { return ShadedColor(x * kWidth, y * kHeight, 0, 1, 1, 1); });
        for (int y = 0; y < kHeight; ++y)
            for (int x = 0; x < kWidth; ++x)
                ExpectNear(image.at(x, y), {x + 0.5f, y + 0.5f, 0, 1}, test.mfTolerance,
                           Place(test.mpFilm, x, y));
    }
}

TEST(Film, PassesSpreadTheirSamplesEvenly) {
    constexpr int kSide = 6, kPasses = 64;
    const Ref<Film> film = CreateFilm("FilmBoxFilter1x1Inc");
    float4 sum[kSide * kSide] = {};
    int inMiddle[kSide * kSide] = {};
    for (int pass = 0; pass < kPasses; ++pass) {
        film->setBlending(true);
        film->setBlendIteration(pass);
        const auto place = [](float x, float y, int) {
            return ShadedColor(x * kSide, y * kSide, 0, 1, 1, 1);
        };
        const Image image = Render(film.get(), kSide, kSide, place, 1, false, pass % 2);
        EXPECT_EQ(film->filterForThread(0)->mfBlendWeight, 1.0f / (pass + 1));
        for (int i = 0; i < kSide * kSide; ++i) {
            const float4 offset =
                image.mPixels[i] - float4(i % kSide + 0.5f, i / kSide + 0.5f, 0, 1);
            sum[i] += offset;
            inMiddle[i] += std::abs(offset.x) < 1 / 3.0f;
        }
    }
    for (int i = 0; i < kSide * kSide; ++i) {
        ExpectNear(sum[i] * (1.0f / kPasses), float4(0.0f), 0.02f, "pixel " + std::to_string(i));
        EXPECT_NEAR(inMiddle[i], kPasses / 2, 1); // the density is a cosine
    }
}

TEST(Film, KeepsColorsAtTransparentEdges) {
    for (const char* name : {"FilmBoxFilter2x2", "FilmBoxFilter2Nx2N", "FilmMitchellFilter8x",
                             "FilmMitchellFilterNxM"}) {
        const Image image = Render(CreateFilm(name).get(), 8, 4, [](float x, float, int) {
            return x < 4.5f / 8 ? ShadedColor(0.5f, 0.25f, 1, 1, 1, 1)
                                : ShadedColor(9, 9, 9, 0, 0, 0);
        });
        const float4& edge = image.at(4, 2);
        EXPECT_NEAR(edge.w, 0.5f, 0.15f) << name;
        ExpectNear(edge, {0.5f, 0.25f, 1, edge.w}, 1e-4f, name);
        ExpectNear(image.at(7, 2), float4(0.0f), 1e-4f, name);
        for (const float4& pixel : image.mPixels)
            EXPECT_GT(pixel.w, -0.1f) << name; // the cubic's weights are negative farther out
    }
}

// Each column of a lens, or each band, shows its view's image, also in a part of the frame.
TEST(Film, EveryFilmKnowsTheViewsOfALenticularImage) {
    constexpr int kWidth = 36, kHeight = 5, kViews = 4;
    const Scene viewAndPlace = [](float x, float, int view) {
        return ShadedColor(view, x, 0, 1, 1, 1);
    };
    for (const char* name : kFilms) {
        for (const bool sideBySide : {false, true}) {
            const Image image =
                Render(CreateFilm(name).get(), kWidth, kHeight, viewAndPlace, kViews, sideBySide);
            for (int x = 0; x < kWidth; ++x) {
                const int view = sideBySide ? x / 9 : x % kViews;
                const float place = sideBySide ? (x % 9 + 0.5f) / 9 : (x / 4 * 4 + 2.0f) / kWidth;
                const float4& pixel = image.at(x, 2);
                EXPECT_NEAR(pixel.x, view, 1e-4f) << Place(name, x, sideBySide);
                EXPECT_NEAR(pixel.y, place, 4.01f / kWidth) << Place(name, x, sideBySide);
            }
        }
    }
}

TEST(Film, LenticularViewsShareTheColumns) {
    constexpr int kWidth = 37;
    for (const bool sideBySide : {false, true}) {
        const Image image = Render(
            CreateFilm("FilmBoxFilter1x1Inc").get(), kWidth, 5,
            [](float x, float, int view) { return ShadedColor(view, x, 0, 1, 1, 1); }, 3,
            sideBySide);
        for (int x = 0; x < kWidth; ++x) {
            // Bands of 12, 12 and 13 columns, or lenses of three columns.
            const int band = x < 12 ? 0 : x < 24 ? 1 : 2;
            const int view = sideBySide ? band : x % 3;
            const float place = sideBySide ? (x - 12 * band + 0.5f) / (band == 2 ? 13.0f : 12.0f)
                                           : (x - x % 3 + 1.5f) / kWidth;
            ExpectNear(image.at(x, 4), {float(view), place, 0, 1}, 3.01f / kWidth,
                       Place("", x, sideBySide));
            // A lens shows nothing beside it.
            EXPECT_NEAR(image.at(x, 4).y, place, (sideBySide ? 3.01f : 1.51f) / kWidth);
        }
    }
}

TEST(Film, RendersThePartThatItsRegionsName) {
    for (const char* name : {"FilmBoxFilter1x1", "FilmBoxFilter1x1Inc"}) {
        const Ref<Film> film = CreateFilm(name);
        film->prepare(1, 100, 50, 1, false);
        film->setRegion(50, 0, 100, 50);
        film->setRegion2(60, 10, 99, 50);
        FilmFilter& filter = *film->filterForThread(0);
        EXPECT_TRUE(filter.clipToRegionA({32, 0, 16, 16}).isEmpty());
        EXPECT_FALSE(filter.clipToRegionA({96, 48, 16, 16}).isEmpty());

        filter.beginTile(96, 48);
        std::string packets;
        RayPacket4 packet;
        int x, y;
        for (filter.getPacketPixel(&x, &y); filter.nextPacket(&packet, x, y, 0);
             filter.getPacketPixel(&x, &y)) {
            packets += std::to_string(x) + "," + std::to_string(y) + " ";
            EXPECT_NEAR(packet.mFilmX.x, (x + 0.5f - 50) / 50, 1 / 50.0f);
        }
        EXPECT_EQ(packets, "96,48 98,48 ") << name;
    }
}

// A filter at the beginning of a tile, and a packet of white for its first four pixels.
struct OneTile {
    OneTile() {
        mpFilter->setSize(64, 64, 1, false);
        mpFilter->beginTile(16, 32);
        for (ShadedColor& result : mPacket.mResults)
            result = ShadedColor(1, 1, 1, 1, 1, 1);
    }
    void add(int eye = 0) { mpFilter->addPacket4(16, 32, mPacket, 0, eye); }
    float4 pixel(int x, int y, int eye = 0) const { return mpFilter->getPixels(eye)[y * 16 + x]; }

    const std::unique_ptr<BoxFilter1x1Inc> mpFilter{new BoxFilter1x1Inc};
    RayPacket4 mPacket;
};

TEST(IncrementalFilter, AStoppedTileDoesNotShowTheOneBefore) {
    OneTile tile;
    tile.add(0);
    tile.mpFilter->beginTile(16, 32); // for the other eye
    tile.add(1);
    EXPECT_EQ(tile.pixel(1, 1, 0).w, 1);
    EXPECT_EQ(tile.pixel(1, 1, 1).w, 1);
    tile.mpFilter->beginTile(32, 32);
    EXPECT_EQ(tile.pixel(1, 1, 0).w, 0);
}

TEST(IncrementalFilter, DispersionSplitsTheColors) {
    OneTile tile;
    for (ShadedColor& result : tile.mPacket.mResults)
        result.mbDispersive = true;
    tile.mPacket.mSampleValues = float4(-1, 0, 1, 0.5f);
    tile.mPacket.mResults[3].mOpacity = float4(0.5f, 0.5f, 0.5f, 0);
    tile.add();
    ExpectNear(tile.pixel(0, 0), {4, 0, 0, 1}, 1e-6f, "red end");
    ExpectNear(tile.pixel(1, 0), {0, 2, 0, 1}, 1e-6f, "middle");
    ExpectNear(tile.pixel(0, 1), {0, 0, 4, 1}, 1e-6f, "blue end");
    ExpectNear(tile.pixel(1, 1), {0, 0.5f, 1, 0.5f}, 1e-6f, "half opaque");
}

TEST(IncrementalFilter, BlendingAddsAndZoomSpreads) {
    OneTile tile;
    tile.add();
    tile.add();
    EXPECT_EQ(tile.pixel(0, 0).x, 1);
    tile.mpFilter->mbBlending = true;
    tile.add();
    EXPECT_EQ(tile.pixel(0, 0).x, 2);

    tile.mpFilter->beginTile(14, 30);
    tile.mpFilter->mnZoomFactor = 2;
    for (int i = 1; i < 4; ++i)
        tile.mPacket.mResults[i] = ShadedColor();
    tile.add();
    const float expected[] = {0, 0.5f, 1, 0.5f, 0};
    for (int y = 0; y < 5; ++y)
        for (int x = 0; x < 5; ++x)
            EXPECT_EQ(tile.pixel(x, y).w, expected[x] * expected[y]) << x << ", " << y;
}

// Face IDs travel as the bits of a float, which may be those of no number.
TEST(Film, PlainFilmLeavesTheBitsOfAColorAlone) {
    constexpr uint32_t kFaceID = 0xFF8ABCDE; // a signalling NaN
    const Image image = Render(CreateFilm("FilmBoxFilter1x1").get(), 3, 3, [=](float, float, int) {
        return ShadedColor(std::bit_cast<float>(kFaceID), 0, 0, 1, 1, 1);
    });
    for (const float4& pixel : image.mPixels)
        EXPECT_EQ(std::bit_cast<uint32_t>(pixel.x), kFaceID);
}

TEST(Film, KeepsItsFiltersForTheSameThreads) {
    CountingAllocator allocator;
    {
        const Ref<Film> film = CreateFilm("FilmBoxFilter1x1Inc");
        film->prepare(2, 10, 10, 1, false);
        FilmFilter* const first = film->filterForThread(0);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(film->filterForThread(1)) % 64, 0u);
        film->prepare(2, 20, 10, 1, false);
        EXPECT_EQ(film->filterForThread(0), first);

        allocator.mnRefuseAfter = 0;
        EXPECT_THROW(film->prepare(3, 20, 10, 1, false), std::bad_alloc);
        allocator.mnRefuseAfter = 0;
        EXPECT_THROW(film->prepare(3, 20, 10, 1, false), std::bad_alloc) << "still without filters";
        film->prepare(3, 20, 10, 1, false);
        EXPECT_EQ(film->filterForThread(2)->getRegionA().mnWidth, 20);
    }
    EXPECT_TRUE(allocator.mBlocks.empty());
}

TEST(Film, TellsWhatATileCoversAndWhatASampleWeighs) {
    const struct {
        const char* mpFilm;
        float mfWeight;
        int mnMargin; // around the tile, in pixels
        int mnBeyond; // the same on the right and below
    } cases[] = {{"FilmBoxFilter1x1", 1, 0, 0},
                 {"FilmBoxFilter2x2", 0.25f, 0, 0},
                 {"FilmBoxFilter2Nx2N", 0.125f, 0, 1},
                 {"FilmMitchellFilter8x", 0.125f, 2, 2},
                 {"FilmMitchellFilterNxM", 1 / 32.0f, 2, 2}};
    for (const auto& test : cases) {
        const Ref<Film> film = CreateFilm(test.mpFilm);
        film->prepare(1, 64, 64, 1, false);
        const FilmFilter& filter = *film->filterForThread(0);
        EXPECT_EQ(filter.getSampleWeight(), test.mfWeight) << test.mpFilm;
        float4 x, y;
        EXPECT_EQ(filter.getTileBounds(32, 48, &x, &y), 64 + test.mnBeyond) << test.mpFilm;
        const float left = 32 - test.mnMargin, right = 48 + test.mnBeyond;
        const float top = 48 - test.mnMargin, bottom = 64 + test.mnBeyond;
        ExpectNear(x * 64.0f, {left, right, right, left}, 1e-4f, test.mpFilm);
        ExpectNear(y * 64.0f, {top, top, bottom, bottom}, 1e-4f, test.mpFilm);
    }
}

TEST(Film, IgnoresZoomFactorsOutside) {
    const Ref<Film> film = CreateFilm("FilmBoxFilter1x1Inc");
    for (const auto& [factor, expected] : {std::pair{0, 1}, {6, 6}, {7, 6}, {1, 1}}) {
        film->setZoomFactor(factor);
        EXPECT_EQ(film->getZoomFactor(), expected);
    }
}

} // namespace
