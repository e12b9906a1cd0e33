#include "platform/cg/QelCgText.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cstring>
#include <regex>
#include <span>

namespace {

using Tokens = std::vector<std::string_view>;

bool isWordPart(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }

// The end of the comment or directive that starts at `at`, or `at` if there is none.
size_t skipComment(std::string_view text, size_t at) {
    const std::string_view opening = text.substr(at, 2);
    if (opening == "//" || text[at] == '#') return std::min(text.find('\n', at), text.size());
    if (opening == "/*") return std::min(text.find("*/", at + 2), text.size() - 2) + 2;
    return at;
}

// Names, numbers and single signs.
Tokens tokenize(std::string_view text) {
    Tokens tokens;
    for (size_t at = 0; at < text.size();) {
        const size_t afterComment = skipComment(text, at);
        if (afterComment != at) {
            at = afterComment;
            continue;
        }
        size_t end = at + 1;
        const bool isNumber = std::isdigit(static_cast<unsigned char>(text[at])) || text[at] == '.';
        if (isNumber || isWordPart(text[at]))
            while (end < text.size() && (isWordPart(text[end]) || (isNumber && text[end] == '.') ||
                                         (isNumber && std::tolower(text[end - 1]) == 'e' &&
                                          (text[end] == '-' || text[end] == '+'))))
                ++end;
        if (!std::isspace(static_cast<unsigned char>(text[at])))
            tokens.push_back(text.substr(at, end - at));
        at = end;
    }
    return tokens;
}

// 1 for "float", 3 for "half3", 0 for anything but a scalar or a vector.
size_t componentCount(std::string_view type) {
    for (const std::string_view scalar : {"float", "half", "fixed", "int"}) {
        if (!type.starts_with(scalar)) continue;
        const std::string_view size = type.substr(scalar.size());
        if (size.empty()) return 1;
        return size == "2" || size == "3" || size == "4" ? static_cast<size_t>(size[0] - '0') : 0;
    }
    return 0;
}

// The numbers of "float3 (1, -.5, 2)". Empty if there is an expression to evaluate.
std::vector<float> parseNumbers(std::span<const std::string_view> tokens) {
    std::vector<float> values;
    float sign = 1;
    for (const std::string_view token : tokens) {
        float value = 0;
        const bool isNumber =
            std::from_chars(token.data(), token.data() + token.size(), value).ec == std::errc() ||
            token == "true" || token == "false";
        if (token == "true") value = 1;
        if (isNumber) values.push_back(sign * value);
        sign = token == "-" ? -1.0f : 1.0f;
        const bool isPunctuation = token.size() == 1 && std::strchr("(){},-+", token[0]);
        if (!isNumber && !isPunctuation && componentCount(token) == 0) return {};
    }
    return values;
}

class DefaultFinder {
public:
    DefaultFinder(std::string_view text, std::string_view prefix, std::string* listing)
        : fTokens(tokenize(text)), fPrefix(prefix), fListing(listing) {}

    std::vector<QelCgDefault> Find() {
        int braces = 0, parentheses = 0;
        bool isStart = true; // of a statement
        for (size_t i = 0; i < fTokens.size(); ++i) {
            const std::string_view token = fTokens[i];
            // Variables outside of functions are parameters even without the word.
            const bool isGlobal = isStart && braces == 0 && parentheses == 0;
            if (isGlobal || token == "uniform") readDeclaration(i, parentheses > 0);
            braces += (token == "{") - (token == "}");
            parentheses += (token == "(") - (token == ")");
            isStart = token == ";" || token == "}";
        }
        return std::move(fDefaults);
    }

private:
    // "float a = 1, b : SEMANTIC = 2;". A function's parameter is alone.
    void readDeclaration(size_t at, bool isAlone) {
        while (at < fTokens.size() && (fTokens[at] == "uniform" || fTokens[at] == "extern"))
            ++at;
        if (at >= fTokens.size() || fTokens[at] == "static" || fTokens[at] == "const") return;
        const std::string_view type = fTokens[at];
        do {
            const size_t name = ++at;
            if (name >= fTokens.size() || !isWordPart(fTokens[name][0])) return;
            const size_t equals = findEnd(name + 1, "=({");
            if (equals < fTokens.size() && fTokens[equals] == "=") {
                at = findEnd(equals + 1, "");
                keep(type, fTokens[name], {&fTokens[equals] + 1, at - equals - 1});
            } else {
                at = equals;
            }
        } while (!isAlone && at < fTokens.size() && fTokens[at] == ",");
    }

    // The next of these signs, or the end of the variable.
    size_t findEnd(size_t at, std::string_view signs) const {
        for (int depth = 0; at < fTokens.size(); ++at) {
            const std::string_view token = fTokens[at];
            if (token.size() > 1) continue;
            if (depth == 0 && (std::string(signs) + ",;)").find(token) != std::string::npos) break;
            depth += std::strchr("([{", token[0]) != nullptr;
            depth -= std::strchr(")]}", token[0]) != nullptr;
        }
        return at;
    }

    void keep(std::string_view type, std::string_view name,
              std::span<const std::string_view> value) {
        const size_t count = componentCount(type);
        std::vector<float> values = parseNumbers(value);
        if (values.size() == 1) values.resize(count, values.front());
        if (count != 0 && values.size() == count) {
            fDefaults.push_back(
                {fPrefix + std::string(name), std::move(values), type.starts_with("int")});
            return;
        }
        fListing->append("ERROR: the initial value of '").append(name);
        fListing->append("' must be a number or a vector of numbers\n");
    }

    const Tokens fTokens;
    const std::string fPrefix;
    std::string* const fListing;
    std::vector<QelCgDefault> fDefaults;
};

// Where "lights[i].turn" starts that ends at `end`. `end` itself behind anything but a variable.
size_t startOfVariable(std::string_view text, size_t end) {
    int depth = 0;
    size_t at = end;
    for (; at > 0; --at) {
        const char c = text[at - 1];
        depth += (c == ']') - (c == '[');
        if (depth < 0 || (depth == 0 && c != '[' && c != '.' && !isWordPart(c))) break;
    }
    return at;
}

// The front end makes nonsense of several elements of a matrix, "m._m03_m13", without an error.
// Writes them one by one. Where the matrix is no variable, this leaves a plain syntax error.
std::string splitMatrixElements(const std::string& text) {
    static const std::regex elements(R"(\.((?:_m[0-3]{2}){2,4}|(?:_[1-4]{2}){2,4})\b)");
    std::string result;
    size_t done = 0;
    for (std::sregex_iterator at(text.begin(), text.end(), elements), end; at != end; ++at) {
        const size_t dot = size_t(at->position());
        const size_t start = std::max(startOfVariable(text, dot), done);
        const std::string matrix = text.substr(start, dot - start), names = (*at)[1];
        const size_t length = names[1] == 'm' ? 4 : 3;
        result.append(text, done, start - done);
        result += "float" + std::to_string(names.size() / length) + "(";
        for (size_t i = 0; i < names.size(); i += length)
            result += (i ? ", " : "") + matrix + "." + names.substr(i, length);
        result += ")";
        done = dot + size_t(at->length());
    }
    return result.append(text, done);
}

// GLSL 1.20 gets no true or false from the front end. A number does the same.
std::string withNumbersForBooleans(const std::string& text) {
    static const std::regex parameter(R"(\buniform\s+bool(?=[234]?\b))");
    return std::regex_replace(text, parameter, "uniform float");
}

// Some files end their lines in "\n\r", which would count as two.
std::string withPlainLineEnds(std::string_view text) {
    std::string result(text);
    std::erase(result, '\r');
    return result;
}

} // namespace

std::string QelRewriteCg(std::string_view text) {
    return withNumbersForBooleans(splitMatrixElements(withPlainLineEnds(text)));
}

std::vector<QelCgDefault> QelFindCgDefaults(std::string_view text, std::string_view prefix,
                                            std::string* listing) {
    return DefaultFinder(text, prefix, listing).Find();
}

std::set<std::string> QelFindCgRectangleSamplers(std::string_view text) {
    const Tokens tokens = tokenize(text);
    std::set<std::string> names;
    for (size_t i = 0; i + 1 < tokens.size(); ++i)
        if (tokens[i] == "samplerRECT") names.emplace(tokens[i + 1]);
    return names;
}
