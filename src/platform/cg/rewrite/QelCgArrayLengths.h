// The front end doesn't know "a.length", nor functions that take arrays of any length, as
// "float sum(float a[])": there is one for each length that the program passes to functions.
#pragma once

#include <set>
#include <vector>

#include "platform/cg/rewrite/QelCgTokens.h"

struct QelCgArrayLengths {
    QelCgTokens program;   // the same one, with numbers for the lengths that it knows
    std::set<int> lengths; // of arrays that it passes to functions
};

// The brackets of the program must match.
QelCgArrayLengths QelReadCgArrayLengths(QelCgTokens program);

// Just the function itself, unless it takes such arrays.
std::vector<QelCgTokens> QelCopyCgFunction(const QelCgTokens& function,
                                           const std::set<int>& lengths);
