#include "platform/cg/rewrite/QelCgArrayLengths.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <map>

#include "platform/cg/rewrite/QelCgCursor.h"

namespace {

constexpr double kUnknown = std::numeric_limits<double>::quiet_NaN();
constexpr double kLongest = 65536;   // elements
constexpr size_t kMostCopies = 2000; // of a function

// Goes through a program from front to back, and knows what its names mean at each place.
class Reader {
public:
    explicit Reader(QelCgTokens program) : fCursor(std::move(program)) {}

    QelCgArrayLengths Read() {
        while (!fCursor.AtEnd()) {
            const QelCgToken token = fCursor.Peek();
            if (token.IsWord())
                ReadWord(token.text);
            else
                ReadSign(token);
            fBefore = token;
        }
        std::set<int> lengths;
        for (const std::string& word : fPassed)
            lengths.merge(fLengths[word]);
        return {fCursor.Written(), std::move(lengths)};
    }

private:
    struct Name {
        std::string word;
        size_t depth;  // in how many brackets it is declared
        double value;  // of a constant
        double length; // of an array
    };

    void ReadSign(const QelCgToken& sign) {
        if (sign.IsOneOf("([{")) fOpen += sign.text;
        if (sign.IsOneOf(")]}")) fOpen.pop_back();
        const bool beginsBlock = sign == "{" && (fBefore == ")" || fBefore.IsWord());
        if (sign == ";" || beginsBlock) fStatement = {};
        // A function's parameters are as deep as its block, and end with it. Those of a loop go on
        // behind "else".
        const bool ends = sign == "}" || (sign == ";" && !(fCursor.Peek(1) == "else"));
        while (ends && !fNames.empty() && fNames.back().depth > fOpen.size())
            fNames.pop_back();
        fCursor.Emit(fCursor.Take());
    }

    void ReadWord(const std::string& word) {
        const bool isLength = fCursor.Peek(1) == "." && fCursor.Peek(2) == "length";
        const bool isNew = IsDeclared();
        if (isLength && !isNew && !(fBefore == ".") && Find(word).length > 0) {
            fCursor.Emit(fCursor.TakeAs(std::to_string(int(Find(word).length))));
            return fCursor.Skip(2);
        }
        fCursor.Emit(fCursor.Take());
        if (fCursor.Peek().IsWord()) fStatement.type.insert(word);
        if (!isNew && fCursor.Peek().IsOneOf(",)")) fPassed.insert(word);
        // The front end itself knows the elements of an array that has a length.
        if (!isNew && Find(word).length > 0) return;
        const double length = ReadBrackets();
        if (!isNew) return;
        fStatement.depth = fOpen.size();
        // Other names stand for arrays of this type, and "a[1]" for a row.
        if (fStatement.type.contains("typedef") || fCursor.Is("[")) fPassed.insert(word);
        for (double row = length; row > 0; row = ReadBrackets())
            fLengths[word].insert(int(row));
        const bool isKnown = fCursor.Is("=") && IsConstant();
        fNames.push_back({word, fOpen.size(), isKnown ? ValueUpTo(",;", 1) : kUnknown, length});
    }

    // Whether what this statement declares keeps its first value: a host may change a uniform, and
    // a call what stands in the brackets of a function. Others than whole numbers have fractions.
    bool IsConstant() const {
        const std::set<std::string>& type = fStatement.type;
        return type.contains("const") && type.contains("int") && !type.contains("uniform") &&
               !fOpen.ends_with('(');
    }

    // By a type before it, which may be a whole struct, or in a list of others.
    bool IsDeclared() const {
        static const std::set<std::string_view> kNoTypes = {"return", "else", "do", "case",
                                                            "discard"};
        if (fBefore.IsWord()) return !kNoTypes.contains(fBefore.text);
        if (fBefore == "}") return fOpen.empty();
        return fBefore == "," && fStatement.depth == fOpen.size();
    }

    Name Find(const std::string& word) const {
        const auto found = std::find_if(fNames.rbegin(), fNames.rend(),
                                        [&](const Name& name) { return name.word == word; });
        return found == fNames.rend() ? Name{word, 0, kUnknown, kUnknown} : *found;
    }

    // Makes "[6]" of "[2 * COUNT]" if they follow. Returns the number.
    double ReadBrackets() {
        if (!fCursor.Is("[")) return kUnknown;
        const double number = fCursor.Peek(1) == "]" ? CountValues() : ValueUpTo("]", 1);
        if (!(number >= 0 && number <= kLongest)) return kUnknown;
        fCursor.Emit(fCursor.Take());
        fCursor.SkipTo("]");
        fCursor.Emit(std::to_string(int(number)));
        fCursor.Emit(fCursor.Take());
        return number;
    }

    // Of "[] = { 1, f(2, 3), }".
    double CountValues() const {
        if (!(fCursor.Peek(2) == "=" && fCursor.Peek(3) == "{")) return kUnknown;
        int count = 1, depth = 1;
        for (size_t at = 4; depth > 0; ++at) {
            const QelCgToken& token = fCursor.Peek(at);
            depth += token.IsOneOf("([{") - token.IsOneOf(")]}");
            count += depth == 1 && token == "," && !(fCursor.Peek(at + 1) == "}");
        }
        return count;
    }

    // Of "2 * (COUNT + 1)", `at` tokens ahead, if one of the signs ends it.
    double ValueUpTo(std::string_view signs, size_t at) const {
        const double value = ReadValue(&at);
        return fCursor.Peek(at).IsOneOf(signs) ? value : kUnknown;
    }

    double ReadValue(size_t* at, int binding = 0) const {
        const QelCgToken& first = fCursor.Peek((*at)++);
        char* end = nullptr;
        const long number = std::strtol(first.text.c_str(), &end, 0);
        double value = first.IsNumber() && !*end ? double(number) : Find(first.text).value;
        if (first == "(") value = ReadValue(at);
        if (first == "(" && !(fCursor.Peek((*at)++) == ")")) return kUnknown;
        for (;;) {
            const QelCgToken& sign = fCursor.Peek(*at);
            const int strength = sign.IsOneOf("*/%") ? 2 : sign.IsOneOf("+-");
            if (strength <= binding) return value;
            ++*at;
            const double other = ReadValue(at, strength);
            if (sign == "+") value += other;
            if (sign == "-") value -= other;
            if (sign == "*") value *= other;
            if (sign == "/") value = std::trunc(value / other);
            if (sign == "%") value = std::fmod(value, other);
        }
    }

    QelCgCursor fCursor;
    QelCgToken fBefore;
    std::string fOpen; // the brackets around this place
    struct {
        std::set<std::string> type;       // "const int"
        size_t depth = std::string::npos; // of the names that it declares
    } fStatement;
    std::vector<Name> fNames;                      // of equal ones the last counts
    std::map<std::string, std::set<int>> fLengths; // of all arrays with a name
    std::set<std::string> fPassed;                 // to functions
};

// The function with a length for the array in front of these brackets; empty if it doesn't fit.
QelCgTokens withLength(const QelCgTokens& function, size_t brackets, int length) {
    static const QelCgToken kNone;
    const auto peek = [&](size_t i) { return i < function.size() ? function[i] : kNone; };
    QelCgTokens copy;
    for (size_t i = 0; i < function.size(); ++i) {
        copy.push_back(function[i]);
        if (i == brackets) copy.push_back({"", std::to_string(length)});
        if (!(function[i] == function[brackets - 1].text)) continue;
        const QelCgToken sign = peek(i + 1), word = peek(i + 2);
        if (sign == "[" && word.IsNumber() && std::atoi(word.text.c_str()) >= length) return {};
        if (!(sign == "." && word == "length")) continue;
        copy.back().text = std::to_string(length);
        i += 2;
    }
    return copy;
}

} // namespace

QelCgArrayLengths QelReadCgArrayLengths(QelCgTokens program) {
    return Reader(std::move(program)).Read();
}

std::vector<QelCgTokens> QelCopyCgFunction(const QelCgTokens& function,
                                           const std::set<int>& lengths) {
    std::vector<QelCgTokens> copies = {function};
    for (size_t i = 2; !copies.empty() && i < copies[0].size() && !(copies[0][i] == "{"); ++i) {
        const QelCgToken* const end = &copies[0][i];
        if (!(end[-2].IsWord() && end[-1] == "[" && *end == "]")) continue;
        std::vector<QelCgTokens> longer;
        for (const QelCgTokens& copy : copies)
            for (const int length : lengths)
                if (longer.size() < kMostCopies) longer.push_back(withLength(copy, i - 1, length));
        std::erase_if(longer, [](const QelCgTokens& copy) { return copy.empty(); });
        copies = std::move(longer);
    }
    for (size_t i = 1; i < copies.size(); ++i) // or the lines of errors behind it would be wrong
        for (QelCgToken& token : copies[i])
            if (!token.space.empty()) token.space = " ";
    return copies;
}
