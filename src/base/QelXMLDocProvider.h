#pragma once

#include <tinyxml.h>

#include <memory>

#include "records/QelRenderState.h"

// Loads one XML file through the host's resource loader and keeps the parsed document.
class QelXMLDocProvider {
public:
    explicit QelXMLDocProvider(QelShaderProviderCallback loader) : fLoader(loader) {}

    // NULL when the file can't be loaded or parsed. A provider serves one file for its whole life:
    // once a document is held, it is the answer to every name.
    TiXmlDocument* GetDocument(const char* fileName);

    // The next GetDocument() loads again.
    void ReleaseDocument() { fDocument.reset(); }

private:
    QelShaderProviderCallback fLoader;
    std::unique_ptr<TiXmlDocument> fDocument;
};
