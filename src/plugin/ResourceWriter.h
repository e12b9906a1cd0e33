#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

// Puts the bytes of a resource together while the compiler runs. Numbers are little-endian.
class ResourceWriter {
public:
    constexpr void U8(uint32_t value) { Number(value, 1); }
    constexpr void U16(uint32_t value) { Number(value, 2); }
    constexpr void U32(uint32_t value) { Number(value, 4); }

    // A four-character code is a number too: its last character comes first.
    constexpr void Code(const char (&code)[5]) {
        for (int i = 3; i >= 0; i--)
            U8(static_cast<uint8_t>(code[i]));
    }

    constexpr void CountedString(std::string_view text) {
        U8(static_cast<uint32_t>(text.size()));
        Characters(text);
    }

    constexpr void TerminatedString(std::string_view text) {
        Characters(text);
        U8(0);
    }

    constexpr void TerminatedWideString(std::u16string_view text) {
        for (char16_t unit : text)
            U16(unit);
        U16(0);
    }

    constexpr void PadTo(size_t size) { fBytes.resize(size); }
    constexpr void Align4() { PadTo((Size() + 3) & ~size_t{3}); }
    constexpr size_t Size() const { return fBytes.size(); }

    // Fills in a number whose value is known only now.
    constexpr void SetU16(size_t position, size_t value) {
        fBytes[position] = static_cast<uint8_t>(value);
        fBytes[position + 1] = static_cast<uint8_t>(value >> 8);
    }

    constexpr const std::vector<uint8_t>& Bytes() const { return fBytes; }

private:
    constexpr void Number(uint32_t value, int bytes) {
        for (int i = 0; i < bytes; i++)
            fBytes.push_back(static_cast<uint8_t>(value >> (8 * i)));
    }

    constexpr void Characters(std::string_view text) {
        for (char character : text)
            U8(static_cast<uint8_t>(character));
    }

    std::vector<uint8_t> fBytes;
};

// What `Write` writes, as an array.
template <void (*Write)(ResourceWriter&)>
consteval auto MakeResource() {
    constexpr auto write = [] {
        ResourceWriter out;
        Write(out);
        return out;
    };
    std::array<uint8_t, write().Size()> bytes{};
    const ResourceWriter out = write();
    for (size_t i = 0; i < bytes.size(); i++)
        bytes[i] = out.Bytes()[i];
    return bytes;
}
