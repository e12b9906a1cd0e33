#include "plugin/PluginResources.h"

#include "plugin/ResourceWriter.h"

// Texts that begin with "$$$/" are keys of the host's translations, followed by the English text.

namespace {

constexpr int kTerminologyResource = 128;

// One property of the list, its data filled up with zeros to `size`.
template <typename WriteData>
constexpr void WriteProperty(ResourceWriter& out, const char (&key)[5], uint32_t size,
                             WriteData writeData) {
    out.Code("Z3KM");
    out.Code(key);
    out.U32(0); // id
    out.U32(size);
    const size_t end = out.Size() + size;
    writeData();
    out.PadTo(end);
}

constexpr void WritePropertyList(ResourceWriter& out) {
    constexpr std::string_view kNameKey =
        "$$$/TolvanePlugin/PIPLInfo/PluginName/Quillmere3DEngine=Quillmere 3D Engine";
    constexpr uint32_t kNameKeySize = (kNameKey.size() + 1 + 3) & ~3u;
    constexpr int kMostChannels[16] = {1, 1, 1, 4}; // for each image mode

    out.U16(1);  // resource version
    out.U32(0);  // list version
    out.U32(13); // properties
    WriteProperty(out, "kind", 4, [&] { out.Code("Z3KF"); });
    WriteProperty(out, "vers", 4, [&] { out.U32(0x00010000); }); // 1.0
    WriteProperty(out, "name", 24, [&] { out.CountedString("Quillmere 3D Engine"); });
    WriteProperty(out, "znam", kNameKeySize, [&] { out.CountedString(kNameKey); });
    WriteProperty(out, "nabo", 4, [&] { out.U32(1); });
    WriteProperty(out, "8664", 12, [&] { out.TerminatedString("PluginMain"); });
    WriteProperty(out, "mode", 4, [&] { out.U32(0); });
    WriteProperty(out, "enbl", 124, [&] {
        out.TerminatedString(
            "in ( QMERE_3DEngine, QMERE_ImageMode, BitMapMode, GrayScaleMode, "
            "IndexedMode, RGBMode, Gray16Mode, RGB48Mode, RGB96Mode)");
    });
    WriteProperty(out, "fmtf", 4, [&] { out.U32(8); });
    WriteProperty(out, "mxsz", 4, [&] {
        out.U16(1);
        out.U16(1);
    });
    WriteProperty(out, "mxch", 32, [&] {
        for (int channels : kMostChannels)
            out.U16(channels);
    });
    WriteProperty(out, "hstm", 20, [&] {
        out.U32(0); // version
        out.Code("vq7F");
        out.Code("null");
        out.U16(kTerminologyResource);
        out.TerminatedString(""); // scope
    });
    WriteProperty(out, "ffps", 4, [&] { out.U32(1); });
}

constexpr void WriteTerminology(ResourceWriter& out) {
    struct Property {
        std::string_view name;
        char code[5];
        char type[5];
        uint16_t flags;
    };
    constexpr Property kProperties[] = {
        {"$$$/private/AETE/Inheritance=<Inheritance>", "c@#^", "Fmt ", 0x1000},
        {"$$$/TolvanePlugin/Quillmere3DEngine/Platform=Platform", "Pltf", "Pltf", 0x3000},
        {"$$$/TolvanePlugin/Quillmere3DEngine/BitDepth=Bit Depth", "BtDp", "BtDp", 0x3000},
        {"$$$/TolvanePlugin/Radio/CompressRLE=Compress (RLE)", "Cmpr", "bool", 0x1000},
        {"$$$/TolvanePlugin/Radio/FlipRowOrder=Flip row order", "FlpV", "bool", 0x1000},
    };

    out.U16(1); // resource version
    out.U8(1);  // major and minor version
    out.U8(0);
    out.U16(0); // language
    out.U16(0); // script
    out.U16(1); // suites
    out.CountedString("$$$/AETE/Common/Quillmere=Quillmere");
    out.CountedString(""); // description
    out.Code("QLMR");
    out.U16(0); // level
    out.U16(0); // version
    out.U16(0); // events
    out.U16(1); // classes
    out.CountedString("$$$/TolvanePlugin/Quillmere3DEngine/FormatName=Dorvask 3D Engine");
    out.Code("vq7F");
    out.CountedString(""); // description
    out.U16(std::size(kProperties));
    for (const Property& property : kProperties) {
        out.CountedString(property.name);
        out.Code(property.code);
        out.Code(property.type);
        out.CountedString(""); // description
        out.U16(property.flags);
    }
    out.U16(0); // elements
    out.U16(0); // comparisons
    out.U16(0); // enumerations
}

// The language of the layout is described at QelReadDialogLayout().
constexpr void WriteAboutBox(ResourceWriter& out) {
    out.U16(0xFFFD); // -3
    out.TerminatedString(
        "dialog\tplacement: place_column\tchild_horizontal: align_center\t"
        "name: $$$/Quillmere3DEngine/DialogName/AboutQuillmere3DEngine="
        "About Quillmere 3D Engine\t"
        "dialog_type: standard_plugin_about\t{\t"
        "user_item\tplacement: place_column\treverse: false\tslot: 0\t"
        "child_horizontal: align_center\t{\t"
        "group\tplacement: place_row\t{\t"
        "static_text\tname: $$$/Quillmere3DEngine/AboutBoxName=Quillmere 3D Engine\t"
        "static_text\tname: $$$/TolvanePlugin/VersionString/1_0=Version 1.0\t}\t"
        "static_text\tname: $$$/private/Quillmere3DEngine/Static/Line2=Made by Tolvane\t}\t}");
}

constexpr void WriteName(ResourceWriter& out) {
    out.U16(3);
    out.TerminatedString("Quillmere3DEngine");
}

// The blocks of a version resource lie inside each other. Each begins with its size, the size of
// its value and a name, and starts on a multiple of four bytes.
template <typename WriteContent>
constexpr void WriteVersionBlock(ResourceWriter& out, std::u16string_view name, bool isText,
                                 size_t valueSize, WriteContent writeContent) {
    out.Align4();
    const size_t start = out.Size();
    out.U16(0); // the size, set below
    out.U16(static_cast<uint32_t>(valueSize));
    out.U16(isText);
    out.TerminatedWideString(name);
    out.Align4();
    writeContent();
    out.SetU16(start, out.Size() - start);
}

constexpr void WriteVersionNumbers(ResourceWriter& out) {
    constexpr uint32_t kVersion[2] = {0x00010000, 0}; // 1.0.0.0, of file and product
    out.U32(0xFEEF04BD);                              // marks the structure
    out.U32(0x00010000);                              // its version
    for (int i = 0; i < 4; i++)
        out.U32(kVersion[i % 2]);
    out.U32(0x3F); // flags that are valid
    out.U32(0);    // flags
    out.U32(4);    // made for 32-bit Windows and its successors
    out.U32(2);    // a dynamic library
    out.U32(0);    // no subtype
    out.U32(0);    // no date
    out.U32(0);
}

constexpr void WriteVersion(ResourceWriter& out) {
    struct String {
        std::u16string_view name;
        std::u16string_view value;
    };
    constexpr String kStrings[] = {
        {u"CompanyName", u"Tolvane"},
        {u"FileDescription", u"3D engine of Quillmere"},
        {u"FileVersion", u"1.0 (64-bit Linux)"},
        {u"InternalName", u"Quillmere3DEngine"},
        {u"LegalCopyright", u"Copyright Tolvane. For use with Quillmere."},
        {u"OriginalFilename", u"Quillmere3DEngine.Z3K"},
        {u"ProductName", u"Quillmere"},
        {u"ProductVersion", u"1.0"},
    };
    constexpr size_t kNumbersSize = 52;

    WriteVersionBlock(out, u"VS_VERSION_INFO", false, kNumbersSize, [&] {
        WriteVersionNumbers(out);
        WriteVersionBlock(out, u"StringFileInfo", true, 0, [&] {
            WriteVersionBlock(out, u"040904b0", true, 0, [&] { // English, UTF-16
                for (const String& string : kStrings)
                    WriteVersionBlock(out, string.name, true, string.value.size() + 1,
                                      [&] { out.TerminatedWideString(string.value); });
            });
        });
        WriteVersionBlock(out, u"VarFileInfo", true, 0, [&] {
            WriteVersionBlock(out, u"Translation", false, 4, [&] {
                out.U16(0x0409);
                out.U16(0x04b0);
            });
        });
    });
}

} // namespace

extern "C" {
extern constexpr auto PluginResource_PIPL_16000 = MakeResource<WritePropertyList>();
extern constexpr auto PluginResource_AETE_128 = MakeResource<WriteTerminology>();
extern constexpr auto PluginResource_EXVW_16000 = MakeResource<WriteAboutBox>();
extern constexpr auto PluginResource__Z3KF_1 = MakeResource<WriteName>();
extern constexpr auto PluginResource_VERSION_1 = MakeResource<WriteVersion>();
}

std::span<const QelPluginResource> GetPluginResources() {
    static constexpr QelPluginResource kResources[] = {
        {"PIPL", 16000, PluginResource_PIPL_16000},
        {"AETE", kTerminologyResource, PluginResource_AETE_128},
        {"EXVW", kAboutBoxResource, PluginResource_EXVW_16000},
        {"_Z3KF", 1, PluginResource__Z3KF_1},
        {"VERSION", 1, PluginResource_VERSION_1},
    };
    return kResources;
}
