#include "stereo/QelImageInterpolator.h"

#include <cmath>
#include <cstring>
#include <memory>

namespace {

constexpr int kWidth = 96, kHeight = 64, kShift = 6;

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
            QelTextureKey& key = fKey.sources.emplace_back();
            key.fQuillmereID = 5;
            key.isSubRect = 1;
            key.uRange[0] = float(view) / 3;
            key.uRange[1] = float(view + 1) / 3;
            key.vRange[1] = 1;
        }
    }

    static int16_t GetSize(const QelTextureKey*, QelDrawBuffer* buffer, void*) {
        buffer->sceneSize = {kHeight, 3 * kWidth};
        buffer->bitsPerPixel = 8;
        buffer->rowBytes = 3 * kWidth * 4;
        return 0;
    }
    static int16_t GetPixels(const QelTextureKey*, QelDrawBuffer* buffer, void* appData) {
        auto* host = static_cast<ViewsOfHost*>(appData);
        ++host->fRequests;
        if (host->fRefuses) return -1;
        const QelRect& tile = buffer->tileRect;
        host->fPixels.clear();
        for (int y = tile.top; y < tile.bottom; ++y)
            for (int x = tile.left; x < tile.right; ++x) {
                const uint8_t grey = Spots(float(x % kWidth + x / kWidth * kShift), float(y));
                host->fPixels.insert(host->fPixels.end(), {grey, grey, grey, 255});
            }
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
        if (!fInterpolator.GetPixels(fKey, &buffer)) return HUGE_VAL;
        double squares = 0;
        for (int y = tile.top; y < tile.bottom; ++y)
            for (int x = tile.left; x < tile.right; ++x) {
                const uint8_t made =
                    buffer.pixels[(y - tile.top) * buffer.rowBytes + (x - tile.left) * 4];
                const double difference = made - Spots(float(x) + position * 2 * kShift, float(y));
                squares += difference * difference;
            }
        return std::sqrt(squares / ((tile.right - tile.left) * (tile.bottom - tile.top)));
    }

    std::unique_ptr<QelRenderState> fState = std::make_unique<QelRenderState>();
    std::vector<uint8_t> fPixels;
    int fRequests = 0;
    bool fRefuses = false;
    QelInterpolatedTextureKey fKey;
    QelImageInterpolator fInterpolator;
};

TEST_F(ViewsOfHost, MoveEvenlyFromTheFirstToTheLast) {
    for (const float position : {0.0f, 0.125f, 0.25f, 0.5f, 0.625f, 0.75f, 1.0f})
        EXPECT_LT(ErrorAt(position), 5) << position; // 34 dB
    EXPECT_EQ(fRequests, 3) << "each picture is fetched once";
}

TEST_F(ViewsOfHost, AreFetchedAnewWhenTheyChange) {
    fRefuses = true;
    EXPECT_EQ(ErrorAt(0.5f), HUGE_VAL);
    fRefuses = false;
    EXPECT_LT(ErrorAt(0.5f), 5);
    fRequests = 0;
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
    EXPECT_LT(ErrorAt(0, {kHeight - 8, kWidth - 8, kHeight + 8, kWidth + 8}), 60);
    EXPECT_EQ(ErrorAt(0, {4, 4, 4, 8}), HUGE_VAL) << "an empty tile";
    EXPECT_EQ(ErrorAt(1.5f), HUGE_VAL);
    EXPECT_FALSE(fInterpolator.GetImage(fKey.sources, 0.5f, 0)) << "there is no context";
}

} // namespace
