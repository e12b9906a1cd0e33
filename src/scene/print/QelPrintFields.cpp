#include "scene/print/QelPrintFields.h"

#include "platform/QelCLocale.h"
#include "scene/print/QelPrintGeometry.h"

bool QelXMLReadMicrons(const TiXmlElement* parent, const char* name, int32_t* microns) {
    float millimetres;
    if (!QelXMLReadFloat(parent, name, &millimetres)) return false;
    *microns = QelMMToMicrons(millimetres);
    return true;
}

bool QelXMLReadPointMicrons(const TiXmlElement* parent, const char* name, int32_t* x, int32_t* y,
                            int32_t* z) {
    QelVector3 millimetres;
    if (!QelXMLReadPoint(parent, name, &millimetres)) return false;
    *x = QelMMToMicrons(millimetres.x);
    *y = QelMMToMicrons(millimetres.y);
    *z = QelMMToMicrons(millimetres.z);
    return true;
}

double QelXMLRealAttribute(const TiXmlElement& element, const char* name) {
    const QelCLocaleScope decimalPoint;
    double value = 0;
    element.QueryDoubleAttribute(name, &value);
    return value;
}
