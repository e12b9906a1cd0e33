#include "multipass/QelMultiPassFileError.h"

#include <tinyxml.h>

#include "base/QelLog.h"

QelMultiPassFileError::QelMultiPassFileError(Code code, const TiXmlElement* at,
                                             std::string attribute, std::string extra)
    : code(code), attribute(std::move(attribute)), extra(std::move(extra)) {
    if (!at) return;
    element = at->Value();
    line = at->Row();
}

void QelMultiPassFileError::Report() const {
    const char *what = attribute.c_str(), *where = element.c_str();
    QelXMLLogPrint("ERROR!!!!:      ");
    switch (code) {
        case kMissingAttribute:
            QelXMLLogPrint("Attribute '%s' in node '%s' (line %d) is missing!\n", what, where,
                           line);
            break;
        case kBadValue:
            QelXMLLogPrint("Attribute '%s' in node '%s' (line %d) must not have a value of '%s'!\n",
                           what, where, line, extra.c_str());
            break;
        case kTooLong:
            QelXMLLogPrint(
                "Attribute '%s' in a node '%s' (line %d) has a value that exceeds our limits!\n",
                what, where, line);
            break;
        case kMissingElement:
            QelXMLLogPrint("Required child element '%s' in node '%s' (line %d) is missing!\n", what,
                           where, line);
            QelXMLLogPrint("\tParent Node Name: %s\n", where);
            QelXMLLogPrint("\tParent Node line in XML file: %d\n", line);
            QelXMLLogPrint("\tChild name: %s\n", what);
            QelXMLLogPrint("\tExtra information: %s\n", extra.c_str());
            return;
    }
    QelXMLLogPrint("\tNode Name: %s\n", where);
    QelXMLLogPrint("\tNode line in XML file: %d\n", line);
    QelXMLLogPrint("\tAttribute name: %s\n", what);
    if (code == kBadValue) QelXMLLogPrint("\tBad Value %s\n", extra.c_str());
}
