// Functions that take arrays of any length, as "float sum(float a[])". The front end has none, so
// there is one for each length that the text has.
#pragma once

#include <set>
#include <vector>

#include "platform/cg/rewrite/QelCgTokens.h"

class QelCgArraySizes {
public:
    explicit QelCgArraySizes(const QelCgTokens& program);

    // The function itself, unless it takes such an array.
    std::vector<QelCgTokens> CopiesOf(const QelCgTokens& function) const;

private:
    std::set<int> fSizes;
};
