#include "base/QelDumps.h"

#include <gtest/gtest.h>

#include <array>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <numeric>
#include <vector>

#include "base/QelPaths.h"
#include "base/QelUnicode.h"
#include "records/QelDisplayList.h"
#include "records/QelDrawBuffer.h"
#include "records/QelMaterial.h"
#include "records/QelRenderState.h"
#include "tests/base/LogCapture.h"

namespace {

TEST(Dumps, WriteTheirFixedLines) {
    const LogCapture log;
    QelMatrix matrix;
    for (int i = 0; i < 16; ++i)
        matrix[i] = static_cast<float>(i);
    QelLogMatrix(matrix);
    QelLogRect("R", {1, 2, 3, 4});
    QelLogTriangle("T", std::array<QelVector3, 3>{{{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}});
    QelLogBoundingBox("B", {1, 2, 0, 3, 4, 0, 5, 6, 0});
    QelLogFramebufferStatus(0x8CD5);
    QelLogFramebufferStatus(1);
    EXPECT_EQ(log.Text(),
              " 0.00000 4.00000 8.00000 12.00000\n 1.00000 5.00000 9.00000 13.00000\n"
              " 2.00000 6.00000 10.00000 14.00000\n 3.00000 7.00000 11.00000 15.00000\n"
              " R (LRTB) [2 4] [1 3]\n"
              " T, (1.00000 2.00000 3.00000)(4.00000 5.00000 6.00000)(7.00000 8.00000 9.00000)\n"
              " B (3D Bounding Box) [1.00000 3.00000 5.00000] [2.00000 4.00000 6.00000]\n"
              " 0x8cd5 - Framebuffer OK (GL_FRAMEBUFFER_COMPLETE_EXT)\n"
              " 0x1 - Unknown framebuffer status\n");
}

TEST(Dumps, DrawBufferNamesItsFaults) {
    QelDrawBuffer buffer{};
    buffer.rowBytes = 300;
    buffer.tileRect = {0, 0, 50, 100};
    buffer.bitsPerPixel = 8;
    const std::string fault = "Width is greater than rowbytes";
    {
        const LogCapture log;
        QelLogDrawBuffer("D", buffer);
        EXPECT_EQ(log.Text().find(fault), std::string::npos) << "no pixels, no fault";
        EXPECT_NE(log.Text().find("D, Drawbuffer: Size 100 x 50. Row bytes 300, Bits Per Pixel 8"),
                  std::string::npos);
    }
    const LogCapture log;
    uint8_t pixel = 0;
    buffer.pixels = &pixel;
    QelLogDrawBuffer("D", buffer);
    EXPECT_NE(log.Text().find(fault), std::string::npos);
}

TEST(Dumps, EdgesMayLieFurtherApartThan32Bits) {
    QelDrawBuffer buffer{};
    buffer.tileRect = {0, INT32_MIN, 1, INT32_MAX};
    const LogCapture log;
    QelLogDrawBuffer("D", buffer);
    EXPECT_NE(log.Text().find("Size 2147483647 x 1."), std::string::npos);
    EXPECT_EQ(log.Text().find("INVALID"), std::string::npos);
}

TEST(Dumps, HDRRangeStaysInsideTheTile) {
    // The buffer holds one tile of a much larger image, and its rows have padding.
    constexpr int kSize = 10;
    constexpr int kRowChannels = 4 * kSize + 2;
    std::vector<uint16_t> pixels(kRowChannels * kSize, 7);
    for (int row = 0; row < kSize; ++row)
        std::memset(&pixels[row * kRowChannels + 4 * kSize], 0xEE, 2 * sizeof(uint16_t));
    pixels[4] = 0;
    pixels[kRowChannels * kSize - 6] = 65535;
    QelDrawBuffer buffer{};
    buffer.pixels = reinterpret_cast<uint8_t*>(pixels.data());
    buffer.rowBytes = kRowChannels * sizeof(uint16_t);
    buffer.sceneSize = {1000, 1000};
    buffer.tileRect = {500, 500, 500 + kSize, 500 + kSize};
    buffer.bitsPerPixel = 16;
    const LogCapture log;
    QelLogHDRRange(&buffer);
    EXPECT_EQ(log.Text(),
              " HDR(16) analysis: Component 0, Min 0.00000, Max 65535.00000\n"
              " HDR(16) analysis: Component 1, Min 7.00000, Max 7.00000\n"
              " HDR(16) analysis: Component 2, Min 7.00000, Max 7.00000\n"
              " HDR(16) analysis: Component 3, Min 7.00000, Max 7.00000\n");
}

TEST(Dumps, TallyPointsOutContradictingSlots) {
    const auto material = std::make_unique<QelMaterial>();
    std::strcpy(material->name, "Wood");
    for (QelTextureMatProp& slot : material->maps)
        slot.textureID = -1;
    std::strcpy(material->maps[QelDiffuseMap].map, "wood.png");
    material->maps[QelUnknownMap1 + 1].textureID = 5;
    QelMaterial* materials[] = {material.get()};
    QelDisplayList displayList{};
    displayList.materials = {materials, materials + 1, materials + 1};
    const LogCapture log;
    QelLogMaterialTally(&displayList);
    EXPECT_EQ(
        log.Text(),
        " ----------------- DEBUG MATERIAL/TEXTURE TALLY -----------------------\n"
        "  -------- Material 'Wood' ----------\n"
        " !!! ERROR: Bad state (Invalid quillmereTextureID): \n"
        " Texture 'wood.png' found, texture QM key  is [-1,''], texture purpose is 'Diffuse'\n"
        " !!! ERROR: Bad state (Invalid Material Name): \n"
        " Texture '' found, texture QM key  is [5,''], texture purpose is 'Custom Map Type 1'\n"
        "  ------------------------------\n"
        " ----------------- END OF DEBUG MATERIAL/TEXTURE TALLY -----------------------\n");
}

QelDrawBuffer gSavedBuffer;
std::string gSavedPath;

int16_t SaveBuffer(const QelDrawBuffer* buffer, const char16_t* path, uint64_t) {
    char narrow[1024];
    QelWideToNarrow(narrow, sizeof narrow, path);
    gSavedBuffer = *buffer;
    gSavedPath = narrow;
    return 0;
}

TEST(Dumps, HandsTheTileToTheHostAsAnImageOfItsOwn) {
    const TemporaryHome home;
    const auto renderState = std::make_unique<QelRenderState>();
    QelDrawBuffer buffer{};
    buffer.rowBytes = -80;
    buffer.sceneSize = {1000, 2000};
    buffer.tileRect = {100, 200, 110, 220};
    QelDumpBufferToPNG(&buffer, "pass", renderState.get());
    EXPECT_EQ(gSavedPath, "") << "this host saves no images";

    renderState->saveBufferFunction = SaveBuffer;
    QelDumpBufferToPNG(&buffer, "pass", renderState.get());
    EXPECT_EQ(gSavedPath, home.Path() + "/Documents/pass_0.png");
    EXPECT_EQ(gSavedBuffer.rowBytes, 80);
    EXPECT_EQ(gSavedBuffer.sceneSize.height, 10);
    EXPECT_EQ(gSavedBuffer.sceneSize.width, 20);
    EXPECT_EQ(gSavedBuffer.tileRect.bottom, 10);
    EXPECT_EQ(gSavedBuffer.tileRect.right, 20);
}

TEST(Dumps, WritesThePixelsOfPaint) {
    const TemporaryHome home;
    uint8_t pixels[2 * 3 * 8];
    std::iota(std::begin(pixels), std::end(pixels), uint8_t(1));
    QelDrawBuffer buffer{};
    buffer.pixels = pixels;
    buffer.bitsPerPixel = 16;
    buffer.tileRect = {10, 20, 12, 23};
    QelDumpPaint(buffer, "PaintTex", 7);
    std::ifstream file(home.Path() + "/Documents/7_PaintTex_3_x_2.raw", std::ios::binary);
    const std::string written(std::istreambuf_iterator<char>(file), {});
    EXPECT_EQ(written, std::string(std::begin(pixels), std::end(pixels)));
}

TEST(Dumps, KeepRawPixelsUnderTheirOwnNames) {
    const TemporaryHome home;
    // Two rows of two pixels, the lower one first, with a gap between them.
    uint8_t pixels[] = {1, 2, 3, 255, 10, 20, 30, 0, 9, 9, 9, 9, 4, 5, 6, 255, 0, 0, 255, 51};
    QelDrawBuffer buffer{};
    buffer.pixels = pixels + 12;
    buffer.rowBytes = -12;
    buffer.tileRect = {5, 5, 7, 7};
    for (const uint16_t channel : {0, 1, 2, 3})
        buffer.channelPositions[channel] = uint16_t(channel == 3 ? 3 : 2 - channel);
    QelDumpBufferToRaw(buffer, "UV", 8);
    const std::string start = home.Path() + "/Documents/";
    EXPECT_EQ(ReadFile(start + "0_Render_UV_2_x_2_rb-12_Mode_8.raw"),
              std::string("\4\5\6\377\0\0\377\63\1\2\3\377\12\24\36\0", 16));
    EXPECT_EQ(ReadFile(start + "1_Render_UV_2_x_2_rb-12_Mode_8_RGB.raw"),
              std::string("\6\5\4\323\0\0\3\2\1\310\0\0", 12));

    char host[kQelPathCapacity];
    QelGetHostFolder(host);
    for (const char* number : {"0", "1"}) {
        const std::string path = std::string(host) + "tplugin_-7_" + number + ".raw";
        QelDumpRawBuffer(-7, std::span(pixels).first(3));
        EXPECT_EQ(ReadFile(path), "\1\2\3") << path;
        std::filesystem::remove(path);
    }
}

} // namespace
