// Reads the tokens of a text from front to back, and collects those of the new text.
#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>

#include "platform/cg/rewrite/QelCgTokens.h"

class QelCgCursor {
public:
    explicit QelCgCursor(QelCgTokens tokens) : fTokens(std::move(tokens)) {}

    // ---- The old text

    bool AtEnd() const { return fAt >= fTokens.size(); }
    // An empty token where there is none.
    const QelCgToken& Peek(size_t ahead = 0) const;
    bool Is(std::string_view text) const { return Peek() == text; }
    // Whether the word that follows can't have a declaration: nothing before it has the word, and
    // nothing behind it looks like one. Methods use members that come later.
    bool IsUndeclared() const;

    // The line ends before a skipped token stay, so that errors are told with the right line.
    QelCgToken Take();
    // The same with other words in it.
    QelCgToken TakeAs(std::string text);
    void Skip(size_t count = 1);
    // Skips only this one.
    bool Accept(std::string_view text);
    void Expect(std::string_view sign);

    // Up to one of the signs; what stands in brackets counts as a whole.
    void SkipTo(std::string_view signs);
    // The same with a step of one's own, which takes or skips at least one token.
    template <class Step>
    void ReadTo(std::string_view signs, Step step) {
        for (int depth = 0; !AtEnd() && (depth != 0 || !Peek().IsOneOf(signs));) {
            depth += Peek().IsOneOf("([{") - Peek().IsOneOf(")]}");
            step();
        }
    }

    // Tells of the token that follows. Only the first error counts.
    void Fail(const std::string& why);
    const std::string& Error() const { return fError; }

    // ---- The new text

    void Emit(std::string text);
    void Emit(QelCgToken token) { fWritten.push_back(std::move(token)); }
    void Emit(const QelCgTokens& tokens);

    const QelCgTokens& Written() const { return fWritten; }
    // What was written from here on; `TakeBack` also removes it.
    QelCgTokens WrittenFrom(size_t start) const;
    QelCgTokens TakeBack(size_t start);
    // What `write` writes, without adding it to the text.
    QelCgTokens Capture(const std::function<void()>& write);

private:
    const QelCgTokens fTokens;
    size_t fAt = 0;
    std::string fSpace; // of skipped tokens
    QelCgTokens fWritten;
    std::string fError;
};
