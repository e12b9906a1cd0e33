#include "base/QelXMLDocProvider.h"

#include <vector>

#include "base/QelXMLParse.h"

TiXmlDocument* QelXMLDocProvider::GetDocument(const char* fileName) {
    if (fDocument) return fDocument.get();
    if (!fileName || !fLoader) return nullptr;

    // The loader need not terminate its text, so there is one zero byte that it can't reach.
    constexpr uint32_t kLargestFile = 65535;
    std::vector<char> text(kLargestFile + 1);
    if (fLoader(fileName, text.data(), kLargestFile) != 0) return nullptr;

    auto document = std::make_unique<TiXmlDocument>(fileName);
    if (!QelXMLParse(text.data(), document.get())) return nullptr;
    fDocument = std::move(document);
    return fDocument.get();
}
