#include "base/QelXMLDocProvider.h"

#include <vector>

#include "base/QelXMLParse.h"
#include "platform/gl/QelHostCall.h"

TiXmlDocument* QelXMLDocProvider::GetDocument(const char* fileName) {
    if (fDocument) return fDocument.get();
    if (!fileName || !fLoader) return nullptr;

    // Loaders may leave out the terminator, so the last byte of the buffer stays zero.
    constexpr uint32_t kLargestFile = 65535;
    std::vector<char> text(kLargestFile + 1);
    if (QelCallHost(fLoader, fileName, text.data(), kLargestFile) != 0) return nullptr;

    auto document = std::make_unique<TiXmlDocument>(fileName);
    if (!QelXMLParse(text.data(), document.get())) return nullptr;
    fDocument = std::move(document);
    return fDocument.get();
}
