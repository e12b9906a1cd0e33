#include "platform/QelCLocale.h"

QelCLocaleScope::QelCLocaleScope() {
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    fPrevious = uselocale(plain);
}

QelCLocaleScope::~QelCLocaleScope() { uselocale(fPrevious); }
