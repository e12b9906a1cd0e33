#include "platform/cg/rewrite/QelCgDeclaration.h"

#include "platform/cg/rewrite/QelCgWords.h"

namespace {

// "[4]" or "[2 * COUNT][3]".
bool areArraySizes(const QelCgTokens& tokens) {
    bool isOperand = false; // the last token ends one
    for (const QelCgToken& token : tokens) {
        const bool starts = token.IsWord() || token.IsNumber() || token == "(";
        if (starts && isOperand) return false;
        if (token.IsOneOf("*/%+)") && !isOperand) return false;
        if (!starts && !token.IsOneOf("[]*/%+-)")) return false;
        isOperand = token.IsWord() || token.IsNumber() || token == ")";
    }
    return true;
}

} // namespace

QelCgDeclaration QelReadCgType(QelCgCursor& cursor) {
    QelCgDeclaration declaration;
    for (; QelIsCgQualifier(cursor.Peek().text); cursor.Skip())
        declaration.qualifiers.insert(cursor.Peek().text);
    if (!cursor.Peek().IsWord()) cursor.Fail("is no type"); // the front end could crash
    declaration.isRectangle = cursor.Is("samplerRECT");
    declaration.isEffect = QelIsCgEffectType(cursor.Peek().text);
    declaration.type = QelRewriteCgWord(cursor.Peek().text);
    cursor.Skip();
    return declaration;
}

QelCgToken QelReadCgName(QelCgCursor& cursor) {
    return cursor.TakeAs(QelRewriteCgWord(cursor.Peek().text));
}

void QelReadCgRest(QelCgCursor& cursor, QelCgExpressions& expressions,
                   QelCgDeclaration* declaration) {
    declaration->dimensions = cursor.Capture([&] {
        while (cursor.Is("["))
            expressions.CopyThrough("]");
    });
    if (!areArraySizes(declaration->dimensions))
        cursor.Fail("is no size of an array"); // the front end would crash
    declaration->semantic.clear();
    if (cursor.Accept(":")) {
        cursor.ReadTo("=,;)}<", [&] {
            declaration->semantic += cursor.Peek().text;
            cursor.Skip();
        });
    }
    if (!cursor.Accept("<")) return;
    cursor.SkipTo(">");
    cursor.Skip();
}
