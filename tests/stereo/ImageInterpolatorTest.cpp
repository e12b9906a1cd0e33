/*
 * Plays a host that serves three shifted views of one smooth pattern, and compares the pictures
 * made between them with the pattern itself. The fixture passes itself to the callbacks as
 * appData, where they count requests and act out failures. ErrorAt asks for a tile at a position
 * from 0 to 1 and measures how far it is from the pattern. The last test does the same work with
 * textures and needs a GL context before any GL call.
 */
#include "stereo/QelImageInterpolator.h"

#include <GL/glew.h>

#include <cmath>
#include <cstring>
#include <memory>

#include "../gl/context/GLTest.h"
#include "../math/ReportedMessages.h"
#include "host/editor/ShaderFiles.h"

namespace {

constexpr int kWidth = 96, kHeight = 64, kShift = 6;

// The sum stays between 128 - 104 = 24 and 128 + 104 = 232, so it fits a byte without clamping.
// The pattern is smooth, so it can also be evaluated between pixels.
uint8_t Spots(float x, float y) {
    return uint8_t(128 + 64 * std::sin(x * 0.31f) * std::cos(y * 0.23f) +
                   40 * std::sin(x * 0.11f + y * 0.07f));
}

// A host with three views side by side in one picture; in each the spots lie further left.
class ViewsOfHost : public testing::Test {
protected:
    ViewsOfHost() {
        fState->getTextureSizeFunction = GetSize;
        fState->getTextureFunction = GetPixels;
        fState->appData = this;
        fState->backgroundImageCount = 3;
        fInterpolator.SetHost(fState.get());
        for (int view = 0; view < 3; ++view) {
            // The three keys share one ID and differ only in their range of u: the second view
            // covers 1/3 to 2/3 of the picture.
            QelTextureKey& key = fKey.sources.emplace_back();
            key.fQuillmereID = 5;
            key.isSubRect = 1;
            key.uRange[0] = float(view) / 3;
            key.uRange[1] = float(view + 1) / 3;
            key.vRange[1] = 1;
        }
    }

    static int16_t GetSize(const QelTextureKey*, QelDrawBuffer* buffer, void*) {
        // Sizes and rectangles name the vertical value first: height before width, and top, left,
        // bottom, right.
        buffer->sceneSize = {kHeight, 3 * kWidth};
        buffer->bitsPerPixel = 8;
        buffer->rowBytes = 3 * kWidth * 4;
        return 0;
    }
    static int16_t GetPixels(const QelTextureKey*, QelDrawBuffer* buffer, void* appData) {
        auto* host = static_cast<ViewsOfHost*>(appData);
        // Counted before any trouble, so refused requests count as well.
        ++host->fRequests;
        if (host->fTrouble == Trouble::kRefuses) return -1;
        // An exception that is no std::exception; the interpolator has to stop it and report a
        // failure.
        if (host->fTrouble == Trouble::kThrows) throw 5;
        // Claims success but sets no pixels, which must count as a failure too.
        if (host->fTrouble == Trouble::kLeavesOut) return 0;
        const QelRect& tile = buffer->tileRect;
        host->fPixels.clear();
        for (int y = tile.bottom - 1; y >= tile.top; --y) // as the sign of rowBytes asks
            for (int x = tile.left; x < tile.right; ++x) {
                // Column 200 is column 8 of the third view, which is shifted by 2 * 6, and so
                // shows the pattern at 20.
                const uint8_t grey = Spots(float(x % kWidth + x / kWidth * kShift), float(y));
                host->fPixels.insert(host->fPixels.end(), {grey, grey, grey, 255});
            }
        // The pixels belong to the fixture and last only until the next request clears them.
        buffer->pixels = host->fPixels.data();
        buffer->rowBytes = (tile.right - tile.left) * 4;
        return 0;
    }

    // The root of the mean squared difference from where the spots should be.
    double ErrorAt(float position, QelRect tile = {8, 16, kHeight - 8, kWidth - 16}) {
        QelDrawBuffer buffer = {};
        buffer.sceneSize = {kHeight, kWidth};
        buffer.tileRect = tile;
        buffer.bitsPerPixel = 8;
        fKey.position = position;
        // A failure returns a value above every limit used here, so it fails the comparisons, and
        // tests that expect a failure can look for it.
        if (!fInterpolator.GetPixels(fKey, &buffer)) return HUGE_VAL;
        double squares = 0;
        for (int y = tile.top; y < tile.bottom; ++y)
            for (int x = tile.left; x < tile.right; ++x) {
                const uint8_t made =
                    buffer.pixels[(y - tile.top) * buffer.rowBytes + (x - tile.left) * 4];
                // The whole way is two shifts, 12 pixels: position 0.25 expects the pattern 3
                // pixels on, and 0.5 exactly the second view.
                const double difference = made - Spots(float(x) + position * 2 * kShift, float(y));
                squares += difference * difference;
            }
        return std::sqrt(squares / ((tile.right - tile.left) * (tile.bottom - tile.top)));
    }

    std::unique_ptr<QelRenderState> fState = std::make_unique<QelRenderState>();
    std::vector<uint8_t> fPixels;
    int fRequests = 0;
    enum class Trouble { kNone, kRefuses, kThrows, kLeavesOut } fTrouble = Trouble::kNone;
    QelInterpolatedTextureKey fKey;
    QelImageInterpolator fInterpolator;
};

TEST_F(ViewsOfHost, MoveEvenlyFromTheFirstToTheLast) {
    for (const float position : {0.0f, 0.125f, 0.25f, 0.5f, 0.625f, 0.75f, 1.0f})
        EXPECT_LT(ErrorAt(position), 5) << position; // 34 dB
    EXPECT_EQ(fRequests, 3) << "each picture is fetched once";
}

TEST_F(ViewsOfHost, AreFetchedAnewWhenTheyChange) {
    for (const Trouble trouble : {Trouble::kRefuses, Trouble::kThrows, Trouble::kLeavesOut}) {
        fTrouble = trouble;
        EXPECT_EQ(ErrorAt(0.5f), HUGE_VAL);
    }
    // The same keys work as soon as the host does, so a failure must not be remembered in place of
    // a picture.
    fTrouble = Trouble::kNone;
    EXPECT_LT(ErrorAt(0.5f), 5);
    fRequests = 0;
    // Setting the same host with an unchanged state keeps the pictures. Below, a new
    // stereoParameter makes all three be fetched again.
    fInterpolator.SetHost(fState.get());
    ErrorAt(0.3f);
    EXPECT_EQ(fRequests, 0);
    fState->currentRenderSettings.stereoParameter = 10;
    fInterpolator.SetHost(fState.get());
    ErrorAt(0.3f);
    EXPECT_EQ(fRequests, 3);
}

TEST_F(ViewsOfHost, GoOnBeyondTheirEdges) {
    EXPECT_LT(ErrorAt(0, {0, 0, kHeight, kWidth}), 1);
    // The tile reaches 8 pixels past the bottom and the right edge, where the views hold nothing
    // to compare with. The wide limit asks for little more than that pixels arrive.
    EXPECT_LT(ErrorAt(0, {kHeight - 8, kWidth - 8, kHeight + 8, kWidth + 8}), 60);
    EXPECT_EQ(ErrorAt(0, {4, 4, 4, 8}), HUGE_VAL) << "an empty tile";
    EXPECT_EQ(ErrorAt(1.5f), HUGE_VAL);
    EXPECT_FALSE(fInterpolator.GetImage(fKey.sources, 0.5f, 0)) << "there is no context";
}

TEST_F(ViewsOfHost, MustHaveOneHeight) {
    // The second view now covers half of the picture's height and cannot be matched with the other
    // two.
    fKey.sources[1].vRange[1] = 0.5f;
    EXPECT_EQ(ErrorAt(0.5f), HUGE_VAL);
}

// Two views of 1100 x 1000 pixels: the host fills memory of the engine's.
TEST_F(ViewsOfHost, NeedNoMemoryOfTheHostWhenLarge) {
    // Being static constants, these can be used in the callbacks without a capture; a lambda with
    // a capture would not convert to a function pointer.
    static constexpr int kLargeWidth = 1100, kLargeHeight = 1000;
    fState->getTextureSizeFunction = [](const QelTextureKey*, QelDrawBuffer* buffer, void*) {
        buffer->sceneSize = {kLargeHeight, 2 * kLargeWidth};
        buffer->bitsPerPixel = 8;
        buffer->rowBytes = 2 * kLargeWidth * 4;
        return int16_t(0);
    };
    fState->getTextureFunction = [](const QelTextureKey*, QelDrawBuffer* buffer, void*) {
        // Refuses unless the engine brings its own memory, so the test passes only if a large
        // picture is requested that way.
        if (!buffer->engineBuffer) return int16_t(-1);
        const QelRect& tile = buffer->tileRect;
        const size_t bytes = size_t(tile.right - tile.left) * size_t(tile.bottom - tile.top) * 4;
        // A tile that starts at column 0 belongs to the left view and becomes 100; one further
        // right becomes 200. The rows are filled as one block without gaps.
        std::memset(buffer->pixels, tile.left ? 200 : 100, bytes);
        return int16_t(0);
    };
    fKey.sources.resize(2);
    fKey.sources[0].uRange[1] = fKey.sources[1].uRange[0] = 0.5f;
    fKey.sources[1].uRange[1] = 1;
    for (const float position : {0.0f, 1.0f}) {
        QelDrawBuffer buffer = {};
        buffer.sceneSize = {kLargeHeight, kLargeWidth};
        // The corner of the picture that is filled last shows whether the whole view has arrived.
        buffer.tileRect = {kLargeHeight - 8, kLargeWidth - 8, kLargeHeight, kLargeWidth};
        buffer.bitsPerPixel = 8;
        fKey.position = position;
        ASSERT_TRUE(fInterpolator.GetPixels(fKey, &buffer));
        EXPECT_EQ(buffer.pixels[0], position ? 200 : 100);
    }
}

// The red of a texture's texels, in the first row of memory and the last.
std::pair<int, int> FirstAndLast(uint32_t texture, int column) {
    // glGetTexImage writes the whole level, so the texture must measure exactly kWidth x kHeight
    // or the vector would not fit. The texture stays bound afterwards.
    std::vector<uint8_t> pixels(kWidth * kHeight * 4);
    glBindTexture(GL_TEXTURE_2D, texture);
    glGetTexImage(GL_TEXTURE_2D, 0, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    return {pixels[size_t(column) * 4], pixels[size_t((kHeight - 1) * kWidth + column) * 4]};
}

TEST_F(ViewsOfHost, AreTexturesOnTheCard) {
    // The context comes before the loading of the functions, and it ends with the test body,
    // before the fixture's interpolator. That is why GL resources are released by hand below.
    const QelGLOffscreenContext context;
    QelGLLoadFunctions();
    fState->shaderProviderFunction = ServeShaderFile;
    fKey.sources.pop_back();
    const auto right = fInterpolator.GetImage(fKey.sources, 1, 0);
    ASSERT_TRUE(right);
    const auto [first, last] = FirstAndLast(right->texture, 10);
    // At position 1 of two views the second comes back unchanged, hence the exact comparison. Row
    // 0 of a texture is the bottom of the picture.
    EXPECT_EQ(first, Spots(10 + kShift, kHeight - 1)) << "the bottom row";
    EXPECT_EQ(last, Spots(10 + kShift, 0));

    const auto blend = fInterpolator.GetBlend(fKey.sources, 0.25f, 0);
    ASSERT_TRUE(blend);
    // A blend mixes the same pixel of both views, three parts to one, and does not follow the
    // motion. The tolerance leaves room for rounding.
    EXPECT_NEAR(FirstAndLast(blend->texture, 10).second,
                0.75f * Spots(10, 0) + 0.25f * Spots(10 + kShift, 0), 1.5f);
    fInterpolator.ReleaseGLResources();
    fState->getTextureSizeFunction = [](const QelTextureKey*, QelDrawBuffer* buffer, void*) {
        buffer->sceneSize = {4, 3 * 40000}; // wider than any card's textures
        buffer->bitsPerPixel = 8;
        buffer->rowBytes = 3 * 40000 * 4;
        return int16_t(0);
    };
    const ReportedMessages log;
    EXPECT_FALSE(fInterpolator.GetImage(fKey.sources, 1, 0));
    EXPECT_EQ(log.Count("ERROR!!!!!! initializing GL_RGBA8 textures"), 1);
    // With the proper size back and the old resources gone, only the missing shader can make the
    // next call fail.
    fState->getTextureSizeFunction = GetSize;
    fInterpolator.ReleaseGLResources();
    fState->shaderProviderFunction = [](const char*, void*, uint32_t) { return int16_t(-1); };
    EXPECT_FALSE(fInterpolator.GetBlend(fKey.sources, 0.25f, 0)) << "there is no program";
    fInterpolator.ReleaseGLResources();
}

} // namespace
