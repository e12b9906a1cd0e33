// Blocks of the host's textures on their way to the ray tracer.
#include "raytrace/look/QelTexelSource.h"

#include <gtest/gtest.h>

#include <sys/mman.h>
#include <cstring>
#include <vector>

#include "records/QelDrawBuffer.h"

namespace {

// A document whose pixels hold 100 * row + column. The pages before and behind its answers can't be
// read.
class Document {
public:
    Document(int32_t width, int32_t height) : format{width, height, 1, 32} {
        fPages = static_cast<uint8_t*>(
            mmap(nullptr, 3 * kPage, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
        mprotect(fPages + kPage, kPage, PROT_READ | PROT_WRITE);
        *host = {nullptr, GetPixels, this, 0, nullptr};
    }
    ~Document() { munmap(fPages, 3 * kPage); }

    const QelTexelFormat format;
    const std::shared_ptr<QelTextureHost> host = std::make_shared<QelTextureHost>();
    QelRect lastAsked = {};
    int32_t rowsWithheld = 0;
    bool bottomUp = false;
    bool atPageStart = false;
    int16_t error = 0;

private:
    static constexpr size_t kPage = 4096;

    static int16_t GetPixels(const QelTextureKey*, QelDrawBuffer* buffer, void* document) {
        return static_cast<Document*>(document)->Answer(buffer);
    }

    int16_t Answer(QelDrawBuffer* buffer) {
        lastAsked = buffer->tileRect;
        if (!buffer->tileRect.right)
            buffer->tileRect = {0, 0, buffer->sceneSize.height, buffer->sceneSize.width};
        buffer->tileRect.bottom -= rowsWithheld;
        const QelRect& tile = buffer->tileRect;
        const int rows = tile.bottom - tile.top, columns = tile.right - tile.left;
        const size_t bytes = size_t(rows) * columns * sizeof(float);
        uint8_t* start = fPages + (atPageStart ? kPage : 2 * kPage - bytes);
        float* pixel = reinterpret_cast<float*>(start);
        for (int i = 0; i < rows; ++i) {
            const int row = bottomUp ? tile.bottom - 1 - i : tile.top + i;
            for (int column = tile.left; column < tile.right; ++column)
                *pixel++ = float(100 * row + column);
        }
        if (bottomUp) buffer->rowBytes = -buffer->rowBytes;
        buffer->pixels = start;
        return error;
    }

    uint8_t* fPages;
};

struct Texels : ZYN::ITexture2D::ICallbackHandler {
    explicit Texels(const ZYN::TextureRequest& request) : request(request) {}

    void setPixels(int32_t bytesPerPixel, int32_t rowStride, const void* firstPixel) override {
        ++calls;
        for (int y = 0; y < request.mnHeight; ++y) {
            for (int x = 0; x < request.mnWidth; ++x) {
                float value;
                memcpy(&value,
                       static_cast<const uint8_t*>(firstPixel) + ptrdiff_t(y) * rowStride +
                           ptrdiff_t(x) * bytesPerPixel,
                       sizeof value);
                values.push_back(value);
            }
        }
    }
    void convertPixel(const void*, float[4]) const override {}

    const ZYN::TextureRequest request;
    std::vector<float> values;
    int calls = 0;
};

Texels Load(const Document& document, const QelTextureKey& key, ZYN::TextureRequest request) {
    QelTexelSource source(document.host, key, document.format);
    Texels texels(request);
    source.loadRegion(request, &texels, false);
    EXPECT_EQ(texels.calls, 1);
    return texels;
}

} // namespace

TEST(TexelSource, CountsRowsFromTheBottom) {
    Document document(20, 30);
    for (const bool bottomUp : {false, true}) {
        document.bottomUp = bottomUp;
        const Texels texels = Load(document, {}, {2, 0, 4, 3, 0});
        EXPECT_EQ(texels.values[0], 2902);
        EXPECT_EQ(texels.values[4 * 2 + 3], 2705);
    }
    EXPECT_EQ(document.lastAsked.top, 27);
}

TEST(TexelSource, StaysInsideTheHostsPixels) {
    Document document(20, 113);
    QelTextureKey key = {};
    key.isSubRect = 1;
    key.uRange[1] = 1;
    key.vRange[0] = 0.333f;
    key.vRange[1] = 0.666f;
    EXPECT_EQ(QelTexelSource(document.host, key, document.format).Height(), 38);
    for (const bool atPageStart : {false, true}) {
        document.atPageStart = atPageStart;
        const Texels texels = Load(document, key, {0, 14, 20, 16, 0});
        EXPECT_EQ(texels.values[0], 100 * (38 + 38 - 14 - 1));
    }
}

TEST(TexelSource, CompletesWhatTheHostLeavesOut) {
    Document document(20, 30);
    document.rowsWithheld = 2;
    const Texels partial = Load(document, {}, {0, 0, 2, 4, 0});
    EXPECT_EQ(partial.values[0], 2700); // the lowest row that came
    EXPECT_EQ(partial.values[2 * 3], 2600);

    document.error = -1;
    const Texels none = Load(document, {}, {0, 0, 2, 4, 0});
    EXPECT_EQ(none.values[0], 0);
}

TEST(TexelSource, LetsTheHostShrinkWholeDocuments) {
    Document document(20, 30);
    QelTexelFormat format = document.format;
    EXPECT_FALSE(QelTexelSource(document.host, {}, format).makesLevel(10, 15));
    format.mayBeShrunk = true;
    QelTextureKey part = {};
    part.isSubRect = part.uRange[1] = part.vRange[1] = 1;
    EXPECT_FALSE(QelTexelSource(document.host, part, format).makesLevel(10, 15));

    QelTexelSource source(document.host, {}, format);
    EXPECT_TRUE(source.makesLevel(10, 15));
    for (const bool bottomUp : {false, true}) {
        document.bottomUp = bottomUp;
        Texels texels({0, 0, 10, 15, 1});
        source.loadRegion(texels.request, &texels, false);
        ASSERT_EQ(texels.calls, 1);
        EXPECT_EQ(texels.values[3], 1403) << "the lowest row";
        EXPECT_EQ(texels.values[14 * 10], 0);
    }
    document.rowsWithheld = 1;
    Texels none({0, 0, 10, 15, 1});
    source.loadRegion(none.request, &none, false);
    EXPECT_EQ(none.calls, 0) << "it is made from finer texels then";
}
