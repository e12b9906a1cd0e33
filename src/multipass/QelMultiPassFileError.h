// What is wrong with a graph file, and where.
#pragma once

#include <string>

class TiXmlElement;

struct QelMultiPassFileError {
    enum Code {
        kMissingAttribute = -1,
        kBadValue = -2,
        kTooLong = -4,
        kMissingElement = -5,
    };

    // A null element stands for the whole document.
    QelMultiPassFileError(Code code, const TiXmlElement* element, std::string attribute,
                          std::string extra = {});

    // Several lines on the XML log.
    void Report() const;

    Code code;
    std::string element;
    int line = 0;
    std::string attribute; // or the child element that is missing
    std::string extra;     // the offending value
};
