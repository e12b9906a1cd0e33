// The front end doesn't know "a.length", nor functions that take arrays of any length, as
// "float sum(float a[])": there is one for each length that the text has.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "platform/cg/rewrite/QelCgTokens.h"

class QelCgArraySizes {
public:
    explicit QelCgArraySizes(const QelCgTokens& program);

    // The function itself, unless it takes such an array. All with numbers for the lengths.
    std::vector<QelCgTokens> CopiesOf(const QelCgTokens& function) const;

    // Of an array outside of all functions; -1 if there is none of that name.
    int LengthOfGlobal(const std::string& name) const;

private:
    int SizeAt(const QelCgTokens& tokens, size_t name) const;
    int ValueOf(const QelCgToken& token) const;
    int ValueUpTo(std::string_view ends, const QelCgTokens& tokens, size_t at) const;
    int LengthOf(const QelCgTokens& function, size_t name) const;
    void WriteLengths(QelCgTokens* function) const;
    void AddCopies(const QelCgTokens& function, std::vector<QelCgTokens>* copies) const;

    std::map<std::string, int> fConstants; // by which sizes are called
    std::map<std::string, int> fGlobals;   // arrays that all functions see
    std::set<int> fSizes;
};
