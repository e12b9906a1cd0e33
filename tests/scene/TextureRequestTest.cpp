#include <gtest/gtest.h>

#include <vector>

#include "records/QelMapType.h"
#include "records/QelRenderState.h"
#include "scene/textures/QelNormalMaps.h"
#include "scene/textures/QelTextureRequests.h"
#include "tests/base/LogCapture.h"

namespace {

// A host with one texture. It keeps what it was asked for.
class TextureRequestTest : public testing::Test {
protected:
    TextureRequestTest() {
        fState.getTextureSizeFunction = GetSize;
        fState.getTextureFunction = GetPixels;
        fState.appData = this;
        fKey.fQuillmereID = 5;
        SetTexture(1000, 600, 4, 8);
    }

    void SetTexture(int width, int height, int channels, int bits) {
        fTexture.sceneSize = {height, width};
        fTexture.bitsPerPixel = bits;
        fTexture.rowBytes = width * channels * bits / 8;
    }

    QelTextureRequest Request(int bitDepth = 8, int mipLevel = 0) {
        return QelBuildTextureRequest(fKey, &fState, bitDepth, mipLevel);
    }

    // Keeps the response.
    bool Get(const QelTextureRequest& request, void* buffer = nullptr) {
        const auto response = QelCallGetTexture(request, buffer);
        if (response) fResponse = *response;
        return response.has_value();
    }

    static int16_t GetSize(const QelTextureKey*, QelDrawBuffer* buffer, void* appData) {
        *buffer = static_cast<TextureRequestTest*>(appData)->fTexture;
        return 0;
    }
    static int16_t GetPixels(const QelTextureKey*, QelDrawBuffer* buffer, void* appData) {
        auto* host = static_cast<TextureRequestTest*>(appData);
        host->fAsked = *buffer;
        if (!buffer->engineBuffer) buffer->pixels = host->fPixels;
        if (host->fDeliveredTile) buffer->tileRect = *host->fDeliveredTile;
        return host->fResult;
    }

    QelRenderState fState = {};
    QelTextureKey fKey = {};
    QelDrawBuffer fTexture = {};
    uint8_t fBytes[4] = {};
    uint8_t* fPixels = fBytes;
    int16_t fResult = 0;
    const QelRect* fDeliveredTile = nullptr;
    QelDrawBuffer fAsked = {};
    QelTextureResponse fResponse = {};
};

TEST_F(TextureRequestTest, SizeFollowsTheRequest) {
    using R = QelTextureRequest;
    const struct {
        const char* what;
        int width, height, channels;
        void (*change)(R*);
        uint64_t bytes;
    } cases[] = {
        {"as it is", 1000, 600, 4, [](R*) {}, 2400000},
        {"power of two", 1000, 600, 4, [](R* r) { r->roundToPowerOfTwo = 1; }, 4194304},
        {"capped, then divided", 4096, 600, 4,
         [](R* r) { r->maxTexWidth = 256, r->widthDivisor = 4; }, 64 * 600 * 4},
        {"never below four pixels", 8, 8, 4, [](R* r) { r->widthDivisor = r->heightDivisor = 8; },
         64},
        {"grey, delivered with four channels", 10, 10, 1, [](R*) {}, 400},
        {"two channels count as one", 10, 10, 2, [](R* r) { r->expandToFourChannels = 0; }, 100},
        {"two channels kept", 10, 10, 2,
         [](R* r) { r->expandToFourChannels = 0, r->keepTwoChannels = 1; }, 200},
        {"strips", 1000, 600, 4, [](R* r) { r->horizontalSubRects = 4; }, 250 * 600 * 4},
        {"beyond 32 bits", 16384, 16384, 4,
         [](R* r) { r->fExactBitDepth = r->maxBitsPerChannel = 32; }, uint64_t(1) << 32},
        {"bad divisor", 10, 10, 4, [](R* r) { r->widthDivisor = 0; }, 0},
        {"no texture", 10, 10, 4, [](R* r) { r->key.fQuillmereID = -1; }, 0},
        {"empty texture", 0, 10, 4, [](R*) {}, 0},
    };
    for (const auto& c : cases) {
        SetTexture(c.width, c.height, c.channels, 8);
        QelTextureRequest request = Request();
        c.change(&request);
        const auto size = QelCallGetTextureSize(request);
        EXPECT_EQ(size ? size->bytes : 0, c.bytes) << c.what;
    }
    EXPECT_EQ(QelGetTextureSizeForKey(fKey, nullptr, 8, 0), 0u) << "no functions";
}

TEST_F(TextureRequestTest, AsksForTheFinalFormat) {
    ASSERT_TRUE(Get(Request(8)));
    const uint16_t blueFirst[4] = {2, 1, 0, 3}, redFirst[4] = {0, 1, 2, 3};
    EXPECT_TRUE(std::equal(blueFirst, blueFirst + 4, fAsked.channelPositions));
    EXPECT_EQ(fAsked.rowBytes, -4000) << "bottom-up rows";
    EXPECT_EQ(fResponse.textureBuffer.pixels, fBytes);
    EXPECT_EQ(fResponse.textureBuffer.tileRect.right, 1000);
    EXPECT_EQ(fResponse.textureBuffer.tileRect.bottom, 600);

    // The stride counts the bits that are asked for, not those of the file.
    QelTextureRequest request = Request(32);
    request.topDownRows = 1;
    request.mapSlot = QelNormalMap;
    ASSERT_TRUE(Get(request));
    EXPECT_TRUE(std::equal(redFirst, redFirst + 4, fAsked.channelPositions));
    EXPECT_EQ(fAsked.rowBytes, 16000);
    EXPECT_EQ(fAsked.bitsPerPixel, 32);
    EXPECT_TRUE(fAsked.rawData);

    ASSERT_TRUE(Get(Request(8, 2)));
    EXPECT_EQ(fAsked.sceneSize.width, 250);
    EXPECT_EQ(fAsked.rowBytes, -1000);
}

TEST_F(TextureRequestTest, UpdatesAskForThePaintedPartOnly) {
    fState.paintBuffer.tileRect = {10, 20, 50, 120};
    ASSERT_TRUE(Get(Request()));
    EXPECT_EQ(fAsked.tileRect.left, 20);
    EXPECT_EQ(fAsked.rowBytes, -400);
    QelTextureRequest request = Request();
    request.forceFullUpdate = 1;
    ASSERT_TRUE(Get(request));
    EXPECT_EQ(fAsked.tileRect.right, 0);
}

TEST_F(TextureRequestTest, StripsBecomeImagesOfTheirOwn) {
    QelTextureRequest request = Request();
    request.horizontalSubRects = 4; // the other count is 0
    request.subRectIndex = 3;
    ASSERT_TRUE(Get(request));
    EXPECT_EQ(fAsked.tileRect.left, 750);
    EXPECT_EQ(fAsked.tileRect.right, 1000);
    EXPECT_EQ(fAsked.tileRect.bottom, 600);
    EXPECT_EQ(fAsked.sceneSize.width, 1000);
    const QelDrawBuffer& strip = fResponse.textureBuffer;
    EXPECT_EQ(strip.tileRect.left, 0);
    EXPECT_EQ(strip.sceneSize.width, 250);
    EXPECT_EQ(strip.rowBytes, 1000);
}

TEST_F(TextureRequestTest, RectanglesFollowTheKey) {
    fKey.isSubRect = 1;
    fKey.uRange[0] = 0.25f, fKey.uRange[1] = 0.5f;
    fKey.vRange[0] = 0.5f, fKey.vRange[1] = 0.75f;
    const struct {
        int bitDepth, top, rowBytes;
    } cases[] = {{8, 300, -1000}, {32, 150, 4000}}; // 32 bits: v counts from the other end
    for (const auto& c : cases) {
        const auto buffer = QelGetTextureForKey(fKey, &fState, c.bitDepth, 0);
        ASSERT_TRUE(buffer);
        EXPECT_EQ(fAsked.tileRect.left, 250);
        EXPECT_EQ(fAsked.tileRect.top, c.top);
        EXPECT_EQ(fAsked.tileRect.bottom, c.top + 150);
        EXPECT_EQ(fAsked.rowBytes, c.rowBytes);
        EXPECT_EQ(buffer->sceneSize.width, 250);
        EXPECT_EQ(buffer->sceneSize.height, 150);
        EXPECT_EQ(buffer->tileRect.top, 0);
        EXPECT_EQ(buffer->rowBytes, std::abs(c.rowBytes));
    }
}

TEST_F(TextureRequestTest, PartsOfAMipLevelLieInIt) {
    fKey.isSubRect = 1;
    fKey.uRange[0] = 0.5f, fKey.uRange[1] = 1;
    fKey.vRange[0] = 0, fKey.vRange[1] = 0.5f;
    ASSERT_TRUE(QelGetTextureForKey(fKey, &fState, 8, 1));
    EXPECT_EQ(fAsked.sceneSize.width, 500);
    EXPECT_EQ(fAsked.tileRect.left, 250);
    EXPECT_EQ(fAsked.tileRect.right, 500);
    EXPECT_EQ(fAsked.tileRect.bottom, 150);
    EXPECT_EQ(fAsked.rowBytes, -1000);

    fKey.uRange[0] = 0.51f, fKey.uRange[1] = 0.53f; // of 15 pixels
    ASSERT_TRUE(QelGetTextureForKey(fKey, &fState, 8, 6));
    EXPECT_EQ(fAsked.tileRect.left, 7);
    EXPECT_EQ(fAsked.tileRect.right, 8);

    fKey.isSubRect = 0;
    QelTextureRequest strip = Request(8, 1);
    strip.horizontalSubRects = 4;
    strip.subRectIndex = 3;
    ASSERT_TRUE(Get(strip));
    EXPECT_EQ(fAsked.sceneSize.width, 500);
    EXPECT_EQ(fAsked.tileRect.left, 375);
    EXPECT_EQ(fAsked.tileRect.right, 500);

    // A thin stroke touches one pixel of a small image.
    fState.paintBuffer.tileRect = {599, 40, 600, 43};
    ASSERT_TRUE(Get(Request(8, 3)));
    EXPECT_EQ(fAsked.tileRect.top, 74);
    EXPECT_EQ(fAsked.tileRect.bottom, 75);
    EXPECT_EQ(fAsked.tileRect.left, 5);
    EXPECT_EQ(fAsked.tileRect.right, 6);
    EXPECT_EQ(fAsked.rowBytes, -4);
}

TEST_F(TextureRequestTest, EveryFailureIsAFailure) {
    const QelRect empty = {0, 30, 50, 30}, all = {0, 0, 600, 1000};
    LogCapture log;
    const auto fetch = [&] { return QelFetchTexturePixels(fKey, &fState, this, all).has_value(); };
    EXPECT_TRUE(fetch());
    EXPECT_EQ(fAsked.rowBytes, -4000);

    fDeliveredTile = &empty;
    EXPECT_FALSE(Get(Request()));
    EXPECT_TRUE(log.Contains("The host's texture has an invalid size"));
    fDeliveredTile = nullptr;
    fResult = -7;
    EXPECT_FALSE(Get(Request()));
    EXPECT_TRUE(log.Contains("ERROR: Error -7 returned from texture request callback!"));
    EXPECT_FALSE(fetch());
    fResult = 0;
    fPixels = nullptr;
    EXPECT_FALSE(Get(Request()));
    EXPECT_FALSE(fetch());
    fState.getTextureFunction = nullptr;
    EXPECT_FALSE(fetch());
    EXPECT_TRUE(log.Contains("Engine ERROR: Texture function callbacks are NULL!"));
}

TEST_F(TextureRequestTest, PixelsComeIntoABufferOfOurs) {
    uint8_t own[4];
    ASSERT_TRUE(Get(Request(), own));
    EXPECT_TRUE(fAsked.engineBuffer);
    EXPECT_EQ(fResponse.textureBuffer.pixels, own);
    ASSERT_TRUE(Get(Request()));
    EXPECT_FALSE(fAsked.engineBuffer);
    EXPECT_EQ(fResponse.textureBuffer.pixels, fBytes);
}

TEST(NormalMapTest, SlopesWrapAround) {
    // Heights 0 255 0 in one row: the largest colour channel counts, alpha doesn't.
    const uint8_t heights[12] = {0, 0, 0, 255, 3, 255, 9, 255, 0, 0, 0, 255};
    uint8_t normals[12];
    ASSERT_TRUE(QelConvertHeightToNormalMap(heights, 3, 1, normals));
    const uint8_t expected[12] = {0, 127, 127, 255, 127, 127, 127, 255, 254, 127, 127, 255};
    EXPECT_TRUE(std::equal(expected, expected + 12, normals));
    EXPECT_FALSE(QelConvertHeightToNormalMap(heights, 3, 1, nullptr));
}

} // namespace
