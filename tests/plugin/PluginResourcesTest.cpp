#include "plugin/PluginResources.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

namespace {

// Reads a resource as a host does.
class Reader {
public:
    Reader(const char* type, int id) {
        for (const QelPluginResource& resource : GetPluginResources())
            if (resource.id == id && !std::strcmp(resource.type, type)) fData = resource.data;
    }

    uint32_t Number(size_t bytes) {
        uint32_t value = 0;
        for (size_t i = 0; i < bytes; i++)
            value |= uint32_t(Take(1)[0] & 0xFF) << (8 * i);
        return value;
    }
    std::string Code() {
        const std::string code = Take(4);
        return {code.rbegin(), code.rend()};
    }
    std::string CountedString() { return Take(Number(1)); }
    std::string Take(size_t bytes) {
        EXPECT_LE(fPosition + bytes, fData.size());
        if (fPosition + bytes > fData.size()) return std::string(bytes, 0);
        fPosition += bytes;
        return {reinterpret_cast<const char*>(fData.data()) + fPosition - bytes, bytes};
    }
    size_t Left() const { return fData.size() - fPosition; }

private:
    std::span<const uint8_t> fData;
    size_t fPosition = 0;
};

TEST(PluginResources, PropertyListTellsHowToCallTheLibrary) {
    const std::string enable =
        "in ( QMERE_3DEngine, QMERE_ImageMode, BitMapMode, GrayScaleMode, IndexedMode, RGBMode, "
        "Gray16Mode, RGB48Mode, RGB96Mode)";
    const std::string name =
        "$$$/TolvanePlugin/PIPLInfo/PluginName/Quillmere3DEngine=Quillmere 3D Engine";
    const struct {
        const char* key;
        size_t size;
        std::string start;
    } properties[] = {
        {"kind", 4, "FK3Z"},
        {"vers", 4, {"\0\0\1\0", 4}},
        {"name", 24, "\x13Quillmere 3D Engine"},
        {"znam", 76, char(name.size()) + name},
        {"nabo", 4, {"\1\0\0\0", 4}},
        {"8664", 12, {"PluginMain\0\0", 12}},
        {"mode", 4, {"\0\0\0\0", 4}},
        {"enbl", 124, enable},
        {"fmtf", 4, {"\x08\0\0\0", 4}},
        {"mxsz", 4, {"\1\0\1\0", 4}},
        {"mxch", 32, {"\1\0\1\0\1\0\4\0\0\0", 10}},
        {"hstm", 20, {"\0\0\0\0F7qvllun\x80\0\0\0\0\0\0\0", 20}},
        {"ffps", 4, {"\1\0\0\0", 4}},
    };

    Reader list("PIPL", 16000);
    EXPECT_EQ(list.Number(2), 1u);
    EXPECT_EQ(list.Number(4), 0u);
    EXPECT_EQ(list.Number(4), std::size(properties));
    for (const auto& [key, size, start] : properties) {
        EXPECT_EQ(list.Code(), "Z3KM");
        EXPECT_EQ(list.Code(), key);
        EXPECT_EQ(list.Number(4), 0u);
        ASSERT_EQ(list.Number(4), size) << key;
        EXPECT_EQ(list.Take(size), start + std::string(size - start.size(), 0)) << key;
    }
    EXPECT_EQ(list.Left(), 0u);
}

TEST(PluginResources, TerminologyDescribesOneClass) {
    Reader terms("AETE", 128);
    terms.Take(8); // versions, language, script
    EXPECT_EQ(terms.Number(2), 1u);
    EXPECT_EQ(terms.CountedString(), "$$$/AETE/Common/Quillmere=Quillmere");
    EXPECT_EQ(terms.CountedString(), "");
    EXPECT_EQ(terms.Code(), "QLMR");
    terms.Take(6); // level, version, no events
    EXPECT_EQ(terms.Number(2), 1u);
    EXPECT_EQ(terms.CountedString(),
              "$$$/TolvanePlugin/Quillmere3DEngine/FormatName=Dorvask 3D Engine");
    EXPECT_EQ(terms.Code(), "vq7F");
    EXPECT_EQ(terms.CountedString(), "");
    std::string codes;
    for (uint32_t count = terms.Number(2); count > 0; count--) {
        terms.CountedString();
        codes += terms.Code() + '/';
        codes += terms.Code() + ' ';
        EXPECT_EQ(terms.CountedString(), "");
        terms.Take(2); // flags
    }
    EXPECT_EQ(codes, "c@#^/Fmt  Pltf/Pltf BtDp/BtDp Cmpr/bool FlpV/bool ");
    EXPECT_EQ(terms.Take(6), std::string(6, 0));
    EXPECT_EQ(terms.Left(), 0u);
}

// The sizes lead a reader from block to block.
TEST(PluginResources, VersionBlocksLieInsideEachOther) {
    Reader version("VERSION", 1);
    const size_t size = version.Left();
    EXPECT_EQ(version.Number(2), size);
    EXPECT_EQ(version.Number(2), 52u);
    version.Take(2 + 32 + 2); // type, name, padding
    EXPECT_EQ(version.Number(4), 0xFEEF04BD);
    version.Take(48);
    const uint32_t strings = version.Number(2);
    version.Take((strings + 3) / 4 * 4 - 2);
    const size_t left = version.Left();
    EXPECT_EQ(version.Number(2), left);
    version.Take(left - 6);
    EXPECT_EQ(version.Number(4), 0x04b00409u);
}

TEST(PluginResources, NameTheLibrary) {
    Reader name("_Z3KF", 1);
    EXPECT_EQ(name.Number(2), 3u);
    EXPECT_EQ(name.Take(name.Left()), std::string("Quillmere3DEngine", 18));
}

} // namespace
