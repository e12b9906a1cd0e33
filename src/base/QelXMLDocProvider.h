#pragma once

#include <tinyxml.h>

#include <memory>

#include "records/QelRenderState.h"

// Loads an XML file through the host's resource loader and keeps the parsed document.
class QelXMLDocProvider {
public:
    explicit QelXMLDocProvider(QelShaderProviderCallback loader) : fLoader(loader) {}

    // Null if the file can't be loaded or parsed. A provider serves one file: once it has a
    // document, it returns that for any name.
    TiXmlDocument* GetDocument(const char* fileName);

    // The next GetDocument() loads again. For clients.
    void ReleaseDocument() { fDocument.reset(); }

private:
    QelShaderProviderCallback fLoader;
    std::unique_ptr<TiXmlDocument> fDocument;
};
