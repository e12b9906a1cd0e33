#include "base/QelXMLParse.h"

#include <algorithm>
#include <cctype>
#include <string_view>

namespace {

constexpr int kMostLevels = 100;

// What the parser passes over as a whole. Anything that starts no element ends at the next ">",
// also between quotes.
struct Passage {
    std::string_view start, end;
};
constexpr Passage kPassages[] = {{"<!--", "-->"}, {"<![CDATA[", "]]>"}, {"<", ">"}};

// The place behind the next occurrence of `end`, or the end of the text.
size_t FindBehind(std::string_view text, std::string_view end, size_t from) {
    const size_t at = text.find(end, from);
    return at == text.npos ? text.size() : at + end.size();
}

// Behind a tag that starts at `at`. A ">" between quotes doesn't end it.
size_t FindTagEnd(std::string_view text, size_t at) {
    while (at < text.size() && text[at] != '>') {
        const char c = text[at++];
        if (c == '"' || c == '\'') at = FindBehind(text, std::string_view(&c, 1), at);
    }
    return std::min(at + 1, text.size());
}

// Whether an element starts at a "<". Its name begins with a letter of any language.
bool StartsElement(std::string_view text) {
    const auto first = static_cast<unsigned char>(text.size() > 1 ? text[1] : 0);
    return std::isalpha(first) || first == '_' || first >= 127;
}

// Whether a declaration, up to its first ">", ends in an open value: the parser reads on to the
// quote that closes it, and would take for elements what looks like a comment from here.
bool EndsInQuotes(std::string_view declaration) {
    const auto isSpace = [](unsigned char c) { return std::isspace(c) || c >= 127; };
    for (const char quote : {'"', '\''}) {
        size_t at = declaration.rfind(quote);
        if (at == declaration.npos) continue;
        while (at > 0 && isSpace(declaration[at - 1]))
            --at;
        if (at > 0 && declaration[at - 1] == '=') return true;
    }
    return false;
}

bool IsNestedTooDeep(std::string_view text) {
    int level = 0;
    for (size_t at = text.find('<'); at < text.size(); at = text.find('<', at)) {
        const std::string_view rest = text.substr(at);
        if (StartsElement(rest)) {
            at = FindTagEnd(text, at);
            const bool isEmpty = text[at - 2] == '/';
            if (!isEmpty && ++level > kMostLevels) return true;
            continue;
        }
        if (rest.starts_with("</") && level > 0) --level;
        if (rest.starts_with("<?") && EndsInQuotes(rest.substr(0, rest.find('>')))) return true;
        const auto passage = std::ranges::find_if(
            kPassages, [&](const Passage& p) { return rest.starts_with(p.start); });
        at = FindBehind(text, passage->end, at + passage->start.size());
    }
    return false;
}

} // namespace

bool QelXMLParse(const char* text, TiXmlDocument* document) {
    if (IsNestedTooDeep(text)) return false;
    document->Parse(text, nullptr, TIXML_ENCODING_UTF8);
    return !document->Error();
}
