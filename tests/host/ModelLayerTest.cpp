#include "host/models/ModelLayer.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "host/editor/Editor.h"
#include "host/images/PngFile.h"
#include "records/QelPluginSelector.h"
#include "records/QelTextureKey.h"

namespace {

// A folder of its own, which goes with the test.
class ModelFolder : public testing::Test {
protected:
    ModelFolder() { std::filesystem::create_directory(fFolder); }
    ~ModelFolder() override { std::filesystem::remove_all(fFolder); }

    std::string Write(const std::string& name, const std::string& text) const {
        std::ofstream(fFolder / name) << text;
        return fFolder / name;
    }

    const std::filesystem::path fFolder =
        std::filesystem::temp_directory_path() / ("layer" + std::to_string(getpid()));
};

// A wall whose texture is green on the left and blue on the right, two pixels in all.
TEST_F(ModelFolder, RendersWithItsTextureThroughTheEngine) {
    const uint8_t halves[] = {0, 255, 0, 0, 0, 255};
    WritePng(fFolder / "halves.png", 2, 1, 3, halves, sizeof halves);
    Write("wall.mtl", "newmtl paper\nmap_Kd halves.png\n");
    const std::string path = Write("wall.obj",
                                   "mtllib wall.mtl\nusemtl paper\n"
                                   "v -1 0 0\nv 1 0 0\nv 1 2 0\nv -1 2 0\n"
                                   "vt 0 0\nvt 1 0\nvt 1 1\nvt 0 1\nf 1/1 2/2 3/3 4/4\n");
    const EngineLibrary library;
    ModelLayer layer(path);
    Editor editor(library, 90, 90);
    layer.FillRecord(&editor.Record());
    for (int selector : {kSelectorStampVersion, kSelectorPrepareRenderer, kSelectorRender})
        ASSERT_EQ(editor.Send(selector), kResultNoError);

    const QelDrawBuffer& buffer = editor.Record().drawBuffer;
    const auto channel = [&](int x, int which) {
        return buffer.pixels[45 * buffer.rowBytes + 4 * x + buffer.channelPositions[which]];
    };
    EXPECT_GT(channel(35, 1), 2 * channel(35, 2));
    EXPECT_GT(channel(55, 2), 2 * channel(55, 1));
    EXPECT_EQ(channel(45, 3), 255);
}

TEST(TextureShelf, DeliversWhatIsAskedFor) {
    const std::string path =
        std::filesystem::temp_directory_path() / ("shelf" + std::to_string(getpid()) + ".png");
    const uint8_t grey[] = {0, 100, 200, 100, 40, 60, 80, 20}; // two rows
    WritePng(path, 4, 2, 1, grey, 4);
    TextureShelf shelf;
    QelTextureKey key{};
    key.fQuillmereID = shelf.Add(path);
    std::filesystem::remove(path);
    const auto state = std::make_unique<QelRenderState>();
    shelf.Serve(state.get());

    const struct {
        QelImageSize size;
        QelRect area;
        std::vector<int> reds;
    } cases[] = {
        {{2, 4}, {0, 0, 0, 0}, {0, 100, 200, 100, 40, 60, 80, 20}},
        {{2, 4}, {1, 1, 2, 3}, {60, 80}},
        {{1, 2}, {0, 0, 1, 2}, {50, 100}}, // each the mean of four
        {{2, 4}, {1, 3, 9, 9}, {20}},      // no more than there is
    };
    for (const auto& wanted : cases) {
        for (int bits : {8, 32}) {
            QelDrawBuffer buffer{};
            buffer.sceneSize = wanted.size;
            buffer.tileRect = wanted.area;
            buffer.bitsPerPixel = bits;
            for (uint16_t channel = 0; channel < 4; channel++)
                buffer.channelPositions[channel] = channel;
            ASSERT_EQ(state->getTextureFunction(&key, &buffer, state->appData), 0);
            for (size_t i = 0; i < wanted.reds.size(); i++) {
                const float* floats = reinterpret_cast<float*>(buffer.pixels);
                const float red = bits == 32 ? 255 * floats[4 * i] : buffer.pixels[4 * i];
                EXPECT_NEAR(red, wanted.reds[i], 0.01f);
            }
        }
    }
    QelDrawBuffer buffer{};
    key.fQuillmereID = 7;
    EXPECT_NE(state->getTextureFunction(&key, &buffer, state->appData), 0);
    EXPECT_EQ(shelf.Add("/nowhere.png"), -1);
}

} // namespace
