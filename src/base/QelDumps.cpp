/*
 * Shows what the renderer was given and what it drew: the QelLog functions print records as text,
 * the QelDump functions put pixels into files. PNGs go through the host's save function, raw files
 * are written here. Sizes come from a buffer's tileRect and stay in 64 bits until they are checked
 * or clamped. Three of the dumps number their files with a static counter of their own, so names
 * keep counting for as long as the process runs; QelDumpPaint gets its number from the caller.
 */
#include "base/QelDumps.h"

#include <algorithm>
#include <cinttypes>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <string>

#include "base/QelFiles.h"
#include "base/QelFormat.h"
#include "base/QelLog.h"
#include "base/QelPaths.h"
#include "base/QelUnicode.h"
#include "platform/gl/QelHostCall.h"
#include "records/QelDisplayList.h"
#include "records/QelDrawBuffer.h"
#include "records/QelMaterial.h"
#include "records/QelRenderState.h"

namespace {

struct StatusName {
    uint32_t status;
    const char* name;
};

// A status without an entry, such as 0x8CD8, is logged as unknown by QelLogFramebufferStatus.
constexpr StatusName kFramebufferStatusNames[] = {
    {0x8CD5, "Framebuffer OK (GL_FRAMEBUFFER_COMPLETE_EXT)"},
    {0x8CD6, "Incomplete Attachment (GL_FRAMEBUFFER_INCOMPLETE_ATTACHMENT_EXT)"},
    {0x8CD7, "Incomplete Missing Attachment (GL_FRAMEBUFFER_INCOMPLETE_MISSING_ATTACHMENT_EXT)"},
    {0x8CD9, "Incomplete Dimensions (GL_FRAMEBUFFER_INCOMPLETE_DIMENSIONS_EXT)"},
    {0x8CDA, "Incomplete Formats (GL_FRAMEBUFFER_INCOMPLETE_FORMATS_EXT)"},
    {0x8CDB, "Incomplete Draw Buffer (GL_FRAMEBUFFER_INCOMPLETE_DRAW_BUFFER_EXT)"},
    {0x8CDC, "Incomplete Read Buffer (GL_FRAMEBUFFER_INCOMPLETE_READ_BUFFER_EXT)"},
    {0x8CDD, "Framebuffer Unsupported (GL_FRAMEBUFFER_UNSUPPORTED_EXT)"},
};

// Indexed by map type. The explicit size makes surplus names a compile error, but missing ones
// would be null pointers, which %s can't print.
constexpr const char* kMapPurposes[QelUnknownMap1] = {
    "Diffuse",          "SphereEnvironment", "Bump",   "Specular", "Opacity", "Shininess",
    "SelfIllumination", "Reflectivity",      "Normal", "",         ""};

// The host's edges may lie further apart than 32 bits count.
int64_t Width(const QelRect& r) { return int64_t{r.right} - r.left; }
// Widened before the subtraction, not after it. The result is 0 or negative when the edges
// coincide or are swapped, which is why callers test for less than 1.
int64_t Height(const QelRect& r) { return int64_t{r.bottom} - r.top; }

// For the log, which prints 32 bits.
int Shown(int64_t length) {
    // A plain cast would show a width of 4294967295 as -1; clamped, it shows as 2147483647.
    return static_cast<int>(std::clamp<int64_t>(length, INT32_MIN, INT32_MAX));
}

void LogMaterial(const QelMaterial& material) {
    QelLogPrint(" -------- Material '%s' ----------\n", material.name);
    for (int slot = 0; slot < kMax3DMapTypes; ++slot) {
        const bool hasName = material.maps[slot].map[0] != 0;
        const bool hasTexture = material.maps[slot].textureID != -1;
        // A slot with neither name nor texture is simply unused. One with only half of the pair is
        // reported and still logged, so that the half which is there can be seen.
        if (!hasName && !hasTexture) continue;
        if (!hasTexture) QelLogPrint("!!! ERROR: Bad state (Invalid quillmereTextureID): \n");
        if (!hasName) QelLogPrint("!!! ERROR: Bad state (Invalid Material Name): \n");
        QelLogMaterialTexture(material, slot);
    }
    QelLogPrint(" ------------------------------\n");
}

// Starts inside out, so that the first ordinary value sets both ends. A range that got no value
// still shows 50000000 and -50000000 in the log.
struct ChannelRange {
    float minimum = 50000000;
    float maximum = -50000000;

    void Add(float value) {
        // The order of the arguments matters for NaN: the comparison is false, and both functions
        // then return their first argument, so a NaN leaves the range as it was.
        minimum = std::min(minimum, value);
        maximum = std::max(maximum, value);
    }
};

// Adds the pixels of the buffer's tile, which have four channels each.
template <typename Channel>
void AddTile(const QelDrawBuffer& buffer, ChannelRange ranges[4]) {
    // The order of the rows doesn't matter here, so bottom-up images need no special case. A row
    // with fewer bytes than its pixels need is read as far as it goes.
    const int64_t rowBytes = std::abs(int64_t{buffer.rowBytes});
    // With 16-bit channels, 100 pixels need 800 bytes. If the row has only 600, this gives 300
    // channels, or 75 pixels. A negative width gives a negative count, and the loop below doesn't
    // run.
    const int64_t channelCount =
        std::min<int64_t>(4 * Width(buffer.tileRect), rowBytes / sizeof(Channel));
    for (int64_t y = 0; y < Height(buffer.tileRect); ++y) {
        const uint8_t* row = buffer.pixels + y * rowBytes;
        for (int64_t i = 0; i < channelCount; ++i) {
            Channel value;
            // Copied rather than read through a cast pointer, since a row needn't be aligned for
            // the channel type.
            std::memcpy(&value, row + i * sizeof value, sizeof value);
            ranges[i % 4].Add(static_cast<float>(value));
        }
    }
}

// In the order of the channels in memory, or as three bytes: red, green and blue.
std::string CopyPixels(const QelDrawBuffer& buffer, bool withoutAlpha) {
    // Without alpha, transparent pixels are laid over a dark red, so that they stand out from
    // black ones. Alpha 0 gives 200, 0, 0, and alpha 255 leaves the colour as it is.
    constexpr float kRedOfNothing = 200, kOpaque = 255;
    constexpr int kPixelBytes = 4;
    // The width has to be at least 1, as QelDumpBufferToRaw makes sure: a negative one would
    // become an enormous size_t.
    const size_t rowBytes = size_t(kPixelBytes * Width(buffer.tileRect));
    std::string copy;
    for (int64_t y = 0; y < Height(buffer.tileRect); ++y) {
        const uint8_t* row = buffer.pixels + y * buffer.rowBytes;
        if (!withoutAlpha) copy.append(reinterpret_cast<const char*>(row), rowBytes);
        for (size_t i = 0; i < rowBytes && withoutAlpha; i += kPixelBytes) {
            const uint16_t* channel = buffer.channelPositions;
            const float alpha = float(row[i + channel[3]]) / kOpaque;
            for (int color = 0; color < 3; ++color) {
                const float nothing = color == 0 ? kRedOfNothing : 0;
                copy +=
                    char(uint8_t(float(row[i + channel[color]]) * alpha + (1 - alpha) * nothing));
            }
        }
    }
    return copy;
}

} // namespace

// The elements are stored column by column, so one printed row takes every fourth. Elements 12, 13
// and 14, the translation, end up at the right as in a textbook.
void QelLogMatrix(const float* m) {
    for (int row = 0; row < 4; ++row)
        QelLogPrint("%f %f %f %f\n", m[row], m[row + 4], m[row + 8], m[row + 12]);
}

void QelLogMatrixDouble(const double* elements) {
    float narrow[16];
    std::transform(elements, elements + 16, narrow, [](double x) { return static_cast<float>(x); });
    QelLogMatrix(narrow);
}

void QelLogRect(const char* label, const QelRect& r) {
    QelLogPrint("%s (LRTB) [%d %d] [%d %d]\n", label, r.left, r.right, r.top, r.bottom);
}

void QelLogTriangle(const char* label, std::span<const QelVector3, 3> corners) {
    const QelVector3 &a = corners[0], &b = corners[1], &c = corners[2];
    QelLogPrint("%s, (%f %f %f)(%f %f %f)(%f %f %f)\n", label, a.x, a.y, a.z, b.x, b.y, b.z, c.x,
                c.y, c.z);
}

void QelLogBoundingBox(const char* label, const QelBoundingBox9& box) {
    QelLogPrint("%s (3D Bounding Box) [%f %f %f] [%f %f %f]\n", label, box.xMin, box.yMin, box.zMin,
                box.xMax, box.yMax, box.zMax);
}

// Reports bad sizes and goes on, so that the rest of the record is logged as well. The pixels are
// never read, only their address is printed.
void QelLogDrawBuffer(const char* label, const QelDrawBuffer& buffer) {
    const int64_t width = Width(buffer.tileRect);
    const int64_t height = Height(buffer.tileRect);
    if (width < 1) QelLogPrint("ERROR: Buffer Width %d is INVALID!\n", Shown(width));
    if (height < 1) QelLogPrint("ERROR: Buffer Height %d is INVALID!\n", Shown(height));
    QelLogPrint("%s, Drawbuffer: Size %d x %d. Row bytes %d, Bits Per Pixel %d\n", label,
                Shown(width), Shown(height), buffer.rowBytes, buffer.bitsPerPixel);
    if (buffer.pixels && width > buffer.rowBytes / 4)
        QelLogPrint("ERROR: !!!! Width is greater than rowbytes!!!\n");
    QelLogRect("Tile Rect: ", buffer.tileRect);
    QelLogPrint("Scene Size (H, V): %d x %d\n", buffer.sceneSize.width, buffer.sceneSize.height);
    char address[64];
    // Made into text first, because an address can need 64 bits and the log prints 32.
    QelSprintf64(address, "0x%016" PRIXPTR, reinterpret_cast<uintptr_t>(buffer.pixels));
    QelLogPrint("Pixel Ptr: %s\n", address);
}

void QelLogFramebufferStatus(uint32_t status) {
    const auto* named =
        std::find_if(std::begin(kFramebufferStatusNames), std::end(kFramebufferStatusNames),
                     [=](const StatusName& entry) { return entry.status == status; });
    QelLogPrint(
        "0x%x - %s\n", status,
        named != std::end(kFramebufferStatusNames) ? named->name : "Unknown framebuffer status");
}

void QelLogMaterialTexture(const QelMaterial& material, int mapType) {
    char purpose[256];
    // The first types have names; from QelUnknownMap1 on they are counted anew, so that type
    // itself is "Custom Map Type 0". `mapType` also indexes the material's maps and must lie
    // between 0 and kMax3DMapTypes - 1.
    if (mapType < int{QelUnknownMap1})
        QelSprintf256(purpose, "%s", kMapPurposes[mapType]);
    else
        QelSprintf256(purpose, "Custom Map Type %d", mapType - QelUnknownMap1);
    const QelTextureMatProp& slot = material.maps[mapType];
    QelLogPrint("Texture '%s' found, texture QM key  is [%d,'%s'], texture purpose is '%s'\n",
                slot.map, slot.textureID, slot.textureName, purpose);
}

// Without a display list nothing is logged. The pointers in its list are followed unchecked, so
// none of them may be null.
void QelLogMaterialTally(const QelDisplayList* displayList) {
    if (!displayList) return;
    QelLogPrint("----------------- DEBUG MATERIAL/TEXTURE TALLY -----------------------\n");
    for (const QelMaterial* material : displayList->materials)
        LogMaterial(*material);
    QelLogPrint("----------------- END OF DEBUG MATERIAL/TEXTURE TALLY -----------------------\n");
}

void QelLogHDRRange(const QelDrawBuffer* buffer) {
    if (!buffer) return;
    const int bits = buffer->bitsPerPixel;
    if (bits == 8) {
        QelLogPrint("HDR log: buffer is not an HDR buffer!\n");
        return;
    }
    ChannelRange ranges[4];
    // 16-bit channels are taken as whole numbers from 0 to 65535, 32-bit ones as floats. Another
    // depth yields 0 for both ends, and a buffer without pixels leaves the ranges inside out.
    if (buffer->pixels && bits == 16)
        AddTile<uint16_t>(*buffer, ranges);
    else if (buffer->pixels && bits == 32)
        AddTile<float>(*buffer, ranges);
    else if (buffer->pixels)
        for (ChannelRange& range : ranges)
            range.Add(0);
    for (int channel = 0; channel < 4; ++channel)
        QelLogPrint("HDR(%d) analysis: Component %d, Min %f, Max %f\n", bits, channel,
                    ranges[channel].minimum, ranges[channel].maximum);
}

void QelDumpBufferToPNG(const QelDrawBuffer* buffer, const char* baseName,
                        const QelRenderState* renderState) {
    if (!buffer || !baseName || !renderState || !renderState->saveBufferFunction) return;
    const int64_t width = Width(buffer->tileRect), height = Height(buffer->tileRect);
    // The host's record keeps sizes in 32 bits, so a larger tile can't be described to it.
    if (width < 1 || height < 1 || width > INT32_MAX || height > INT32_MAX) return;
    static int32_t dumpCount = 0;
    char folder[2048];
    char path[4096];
    char16_t widePath[2048];
    QelGetDocumentsFolder(folder, sizeof folder);
    // Nothing is put between folder and name, so the folder has to end with its separator. The
    // counter is shared by all base names: "a_0.png" may be followed by "b_1.png".
    QelSprintf4096(path, "%s%s_%d.png", folder, baseName, dumpCount);
    QelNarrowToWide(widePath, std::size(widePath), path);

    // Describes the tile as if it were the whole image.
    QelDrawBuffer tile = *buffer;
    // Only the copy of the record changes; it still points at the caller's pixels. A tile from 256
    // to 512 is announced as 0 to 256.
    tile.rowBytes = std::abs(tile.rowBytes);
    tile.sceneSize = {static_cast<int32_t>(height), static_cast<int32_t>(width)};
    tile.tileRect = {0, 0, tile.sceneSize.height, tile.sceneSize.width};
    QelCallHost(renderState->saveBufferFunction, &tile, widePath, 0);
    // Counted only here, so calls that return early use up no number.
    ++dumpCount;
}

void QelDumpPaint(const QelDrawBuffer& buffer, const char* kind, int number) {
    const int64_t width = Width(buffer.tileRect), height = Height(buffer.tileRect);
    if (!buffer.pixels || width < 1 || height < 1) return;
    char name[256], path[2048];
    QelSprintf256(name, "%d_%s_%d_x_%d.raw", number, kind, Shown(width), Shown(height));
    QelDocumentsFilePath(path, name, sizeof path);
    // Takes the pixels as one run and ignores rowBytes, so the rows must follow each other without
    // gaps. A tile of 100 x 50 with 16 bits a channel has 100 * 50 * 8 = 40000 bytes.
    QelWriteFile(path, {reinterpret_cast<const char*>(buffer.pixels),
                        size_t(width * height * (buffer.bitsPerPixel / 8 * 4))});
}

void QelDumpBufferToRaw(const QelDrawBuffer& buffer, const char* baseName, uint64_t style) {
    if (!buffer.pixels || Width(buffer.tileRect) < 1) return;
    static int number = 0;
    // A raw file has no header, so its name carries what is needed to open it: size, row bytes and
    // style.
    const std::string about = "_Render_" + std::string(baseName) + "_" +
                              std::to_string(Width(buffer.tileRect)) + "_x_" +
                              std::to_string(Height(buffer.tileRect)) + "_rb" +
                              std::to_string(buffer.rowBytes) + "_Mode_" + std::to_string(style);
    // Two files per call with consecutive numbers: first the bytes as they lie in memory, such as
    // "0_Render_..._Mode_2.raw", then "1_Render_..._Mode_2_RGB.raw" with three bytes a pixel.
    for (const bool withoutAlpha : {false, true}) {
        const std::string name =
            std::to_string(number++) + about + (withoutAlpha ? "_RGB.raw" : ".raw");
        char path[kQelPathCapacity];
        QelDocumentsFilePath(path, name.c_str(), sizeof path);
        QelWriteFile(path, CopyPixels(buffer, withoutAlpha));
    }
}

// The counter runs across all ids: after "tplugin_7_0.raw", a dump for id 9 is "tplugin_9_1.raw".
void QelDumpRawBuffer(int64_t id, std::span<const uint8_t> bytes) {
    static int number = 0;
    const std::string name =
        "tplugin_" + std::to_string(id) + "_" + std::to_string(number++) + ".raw";
    QelWriteFile(QelHostFolderFilePath(name.c_str()),
                 {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}
