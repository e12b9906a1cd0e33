#include "platform/cg/rewrite/QelCgCursor.h"

#include <algorithm>
#include <span>
#include <utility>

const QelCgToken& QelCgCursor::Peek(size_t ahead) const {
    static const QelCgToken kNone;
    return fAt + ahead < fTokens.size() ? fTokens[fAt + ahead] : kNone;
}

bool QelCgCursor::IsUndeclared() const {
    const std::string& word = Peek().text;
    for (const std::string_view known : {"true", "false", "glstate"})
        if (word == known) return false;
    for (size_t i = 0; i < fTokens.size(); ++i) {
        if (i == fAt || fTokens[i].text != word) continue;
        if (i < fAt || fTokens[i - 1].IsWord() || fTokens[i - 1] == ",") return false;
    }
    return true;
}

QelCgToken QelCgCursor::Take() {
    QelCgToken token = Peek();
    token.space.insert(0, std::exchange(fSpace, {}));
    ++fAt;
    return token;
}

QelCgToken QelCgCursor::TakeAs(std::string text) {
    QelCgToken token = Take();
    token.text = std::move(text);
    return token;
}

void QelCgCursor::Skip(size_t count) {
    for (; count > 0; --count, ++fAt)
        fSpace += Peek().space;
}

bool QelCgCursor::Accept(std::string_view text) {
    if (!Is(text)) return false;
    Skip();
    return true;
}

void QelCgCursor::Expect(std::string_view sign) {
    if (!Accept(sign)) Fail("in place of '" + std::string(sign) + "'");
}

void QelCgCursor::SkipTo(std::string_view signs) {
    ReadTo(signs, [this] { Skip(); });
}

void QelCgCursor::Fail(const std::string& why) {
    if (fError.empty())
        fError = QelTellCgError(std::span(fTokens).first(std::min(fAt + 1, fTokens.size())),
                                "'" + Peek().text + "' " + why);
}

void QelCgCursor::Emit(std::string text) {
    fWritten.push_back({std::exchange(fSpace, {}) + " ", std::move(text)});
}

void QelCgCursor::Emit(const QelCgTokens& tokens) {
    fWritten.insert(fWritten.end(), tokens.begin(), tokens.end());
}

QelCgTokens QelCgCursor::WrittenFrom(size_t start) const {
    if (start >= fWritten.size()) return {};
    return {fWritten.begin() + std::ptrdiff_t(start), fWritten.end()};
}

QelCgTokens QelCgCursor::TakeBack(size_t start) {
    QelCgTokens tokens = WrittenFrom(start);
    fWritten.resize(std::min(start, fWritten.size()));
    return tokens;
}

QelCgTokens QelCgCursor::Capture(const std::function<void()>& write) {
    QelCgTokens before = std::exchange(fWritten, {});
    write();
    return std::exchange(fWritten, std::move(before));
}
