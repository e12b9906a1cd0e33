// Copies statements and expressions, in words that the front end understands.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "platform/cg/rewrite/QelCgCursor.h"
#include "platform/cg/rewrite/QelCgStructSamplers.h"

class QelCgExpressions {
public:
    QelCgExpressions(QelCgCursor& cursor, QelCgStructSamplers& samplers)
        : fCursor(cursor), fSamplers(samplers) {}

    // Up to one of the signs; what stands in brackets counts as a whole.
    void CopyBefore(std::string_view signs);
    // The same, with the sign.
    void CopyTo(std::string_view sign);
    // From an opening bracket to its end.
    void CopyThrough(std::string_view sign);

    // The text defines this function itself, and means it when it calls one of the name.
    void AddFunction(const std::string& name) { fFunctions.insert(name); }

    // The variables that stand for "glstate.matrix.mvp" and its like, with OpenGL's names.
    const std::map<std::string, std::string>& States() const { return fStates; }

private:
    void CopyToken();
    void CheckOperand();
    void CheckSeparator();
    bool StartsWithVariable() const;
    bool IsStepBehind() const;
    void CopyStep();
    void CopyNumber();
    void CopyDiscard();
    void CopyState();
    void CopyVariable();
    void CopyMember();
    void CopyElements(const std::string& elements, size_t start);
    void PassSamplers();

    QelCgCursor& fCursor;
    QelCgStructSamplers& fSamplers;
    std::set<std::string> fFunctions;
    std::map<std::string, std::string> fStates;
    int fOpenChoices = 0;           // "?" without their ":"
    bool fIsValue = false;          // what follows "=" or the ":" of a choice
    std::string fDeclared;          // by this statement
    std::vector<size_t> fArguments; // where the last argument of each open bracket starts
};
