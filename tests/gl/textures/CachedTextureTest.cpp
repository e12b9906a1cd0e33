#include "gl/textures/QelGLCachedTexture.h"

#include <GL/glew.h>

#include "gl/textures/QelHostImage.h"
#include "gl/textures/QelTextureLevels.h"
#include "gl/textures/QelTextureUpload.h"
#include "tests/base/LogCapture.h"
#include "tests/gl/CallCounter.h"
#include "tests/gl/cache/CacheStage.h"

namespace {

class CachedTexture : public CacheStage {
protected:
    const QelGLCachedTexture* Load(const Image& image) {
        Hang(&AddMaterial(), QelDiffuseMap, AddImage(image));
        Refresh();
        return fCacher->Materials().Get(int(fImages.size()) - 1)->maps[QelDiffuseMap].get();
    }
};

TEST_F(CachedTexture, StandsUpright) {
    const QelGLCachedTexture* texture =
        Load({.width = 20, .height = 10, .red = 200, .lowerHalfBlack = true});
    EXPECT_EQ(At(texture->GLID(), 0.5f, 0.1f), (Pixel{0, 0, 0, 255}));
    EXPECT_EQ(At(texture->GLID(), 0.5f, 0.9f), (Pixel{200, 0, 0, 255}));
}

TEST_F(CachedTexture, IsNamedInTheLogWhenTheHostRefusesIt) {
    const LogCapture log;
    Load({.width = 20, .height = 10, .refuses = true});
    EXPECT_TRUE(log.Contains("layer 'image', Size 20 x 10")) << log.Text();
    Update(0, true);
    EXPECT_TRUE(log.Contains("IS DISABLED"));
}

// Seen from far away a picture is the mean of its pixels, also after a part was painted.
TEST_F(CachedTexture, HasSmallerCopies) {
    const auto colorFromAfar = [](const QelGLCachedTexture& texture) {
        uint8_t pixel[4];
        glBindTexture(GL_TEXTURE_2D, texture.GLID());
        glGetTexImage(GL_TEXTURE_2D, 6, GL_RGBA, GL_UNSIGNED_BYTE, pixel); // a pixel of 64 x 64
        glBindTexture(GL_TEXTURE_2D, 0);
        return int(pixel[0]);
    };
    const QelGLCachedTexture* texture =
        Load({.width = 64, .height = 64, .red = 200, .lowerHalfBlack = true});
    EXPECT_NEAR(colorFromAfar(*texture), 100, 3);
    fImages[0].lowerHalfBlack = false;
    State().paintBuffer.tileRect = {32, 0, 64, 64};
    Update(0);
    EXPECT_NEAR(colorFromAfar(*texture), 200, 3);
}

// Of three pixels that become one, all three count.
TEST_F(CachedTexture, KeepsTheMeanOfFineStripesAtOddSizes) {
    constexpr int kWidth = 1500, kHeight = 3, kStripe = 4;
    std::vector<uint8_t> pixels(size_t(4 * kWidth * kHeight));
    for (size_t i = 0; i < pixels.size(); i++)
        pixels[i] = i / 4 % kWidth / kStripe % 2 ? 255 : 0;
    QelHostImage image;
    image.pixels = pixels.data();
    image.width = image.rowPixels = kWidth;
    image.height = kHeight;
    QelTextureLevels levels;
    uint32_t texture = QelUploadTexture(image, {.levels = &levels});
    for (const char* when : {"uploaded", "updated"}) {
        uint8_t row[4 * 23]; // pixels of 65 and a bit
        glBindTexture(GL_TEXTURE_2D, texture);
        glGetTexImage(GL_TEXTURE_2D, 6, GL_RGBA, GL_UNSIGNED_BYTE, row);
        glBindTexture(GL_TEXTURE_2D, 0);
        for (int x = 0; x < 23; x++)
            EXPECT_NEAR(row[4 * x], 128, 10) << when << " " << x;
        QelUpdateTexture(texture, image, &levels);
    }
    QelDeleteTexture(&texture);
}

TEST_F(CachedTexture, TakesWhateverTheHostDelivers) {
    struct Case {
        const char* name;
        Image image;
        int width;
        Pixel pixel;
    };
    const Case cases[] = {
        {"grey", {9, 5, 3, 2, 1, 1}, 9, {1, 1, 1, 255}},
        {"without alpha", {9, 5, 3, 2, 1, 3}, 9, {3, 2, 1, 255}},
        {"half the size", {64, 32, 3, 2, 1, 4, false, 32}, 32, {3, 2, 1, 255}},
    };
    for (const auto& [name, image, width, pixel] : cases) {
        const QelGLCachedTexture* texture = Load(image);
        ASSERT_NE(texture, nullptr) << name;
        EXPECT_EQ(texture->Width(), width) << name;
        EXPECT_EQ(At(texture->GLID(), 0.9f, 0.9f), pixel) << name;
    }
    EXPECT_EQ(Load({0, 0, 1, 1, 1}), nullptr);
}

TEST_F(CachedTexture, TakesOnlyWhatWasPainted) {
    const QelGLCachedTexture* texture = Load({100, 50, 200, 0, 0});
    fImages[0].red = 10;
    State().paintBuffer.tileRect = {0, 0, 5, 20}; // at the upper left
    TakeGLCalls();
    Update(0);
    const GLCalls calls = TakeGLCalls();
    EXPECT_EQ(calls.texImage2D, 0);
    EXPECT_EQ(calls.texSubImage2D, 1);
    EXPECT_EQ(fAsked.back().width, 20);
    EXPECT_EQ(At(texture->GLID(), 0.1f, 1)[0], 10);
    EXPECT_EQ(At(texture->GLID(), 0.1f, 0)[0], 200);
    EXPECT_EQ(At(texture->GLID(), 0.9f, 1)[0], 200);

    // The painted rectangle counts the host's pixels, which this texture doesn't have.
    const QelGLCachedTexture* smaller = Load({4000, 4000, 200, 0, 0});
    EXPECT_EQ(smaller->Width(), 2048);
    fImages[1].red = 10;
    Update(1);
    EXPECT_EQ(fAsked.back().width, 2048);
    EXPECT_EQ(At(smaller->GLID(), 0.9f, 0)[0], 10);
}

TEST_F(CachedTexture, KnowsHowHighItsBumpsAre) {
    Hang(&AddMaterial(), QelBumpMap, AddImage({200, 100, 51, 51, 51}));
    Refresh();
    const QelGLCachedTexture& bumps = *fCacher->Materials().Get(0)->maps[QelBumpMap];
    EXPECT_NEAR(bumps.Mean(), 0.2f, 0.01f);
    EXPECT_NEAR(bumps.HalfRange(), 0.8f, 0.01f);

    fImages[0].blue = 255;
    State().paintBuffer.tileRect = {0, 0, 100, 100}; // the left half
    Update(0);
    EXPECT_NEAR(bumps.Mean(), 0.6f, 0.01f);
    EXPECT_NEAR(bumps.HalfRange(), 0.6f, 0.01f);
}

} // namespace
