// While it lives, the C library's formatting and parsing on this thread use a decimal point,
// whatever language the host has set.
#pragma once

#include <locale.h>

class QelCLocaleScope {
public:
    QelCLocaleScope();
    ~QelCLocaleScope();
    QelCLocaleScope(const QelCLocaleScope&) = delete;
    QelCLocaleScope& operator=(const QelCLocaleScope&) = delete;

private:
    locale_t fPrevious;
};
