#include "base/QelXMLParse.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr int kMostLevels = 100;

// What the parser passes over as a whole.
struct Passage {
    std::string_view start, end;
};
constexpr Passage kPassages[] = {{"<!--", "-->"}, {"<![CDATA[", "]]>"}, {"<!", ">"}, {"<?", ">"}};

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

bool IsNestedTooDeep(std::string_view text) {
    int level = 0;
    size_t at = text.find('<');
    while (at < text.size()) {
        const std::string_view rest = text.substr(at);
        const auto passage = std::ranges::find_if(
            kPassages, [&](const Passage& p) { return rest.starts_with(p.start); });
        if (passage != std::end(kPassages)) {
            at = FindBehind(text, passage->end, at + passage->start.size());
        } else if (rest.starts_with("</")) {
            --level;
            at = FindBehind(text, ">", at);
        } else {
            const size_t end = FindTagEnd(text, at);
            const bool isEmpty = end >= at + 2 && text[end - 2] == '/';
            if (!isEmpty && ++level > kMostLevels) return true;
            at = end;
        }
        at = text.find('<', at);
    }
    return false;
}

} // namespace

bool QelXMLParse(const char* text, TiXmlDocument* document) {
    if (IsNestedTooDeep(text)) return false;
    document->Parse(text, nullptr, TIXML_ENCODING_UTF8);
    return !document->Error();
}
