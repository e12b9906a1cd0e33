#include "scene/print/QelPrintFields.h"

#include "scene/print/QelPrintGeometry.h"

namespace {

using ToMicrons = int32_t (*)(float millimetres);

bool ReadLength(const TiXmlElement* parent, const char* name, ToMicrons convert, int32_t* microns) {
    float millimetres;
    if (!QelXMLReadFloat(parent, name, &millimetres)) return false;
    *microns = convert(millimetres);
    return true;
}

bool ReadPoint(const TiXmlElement* parent, const char* name, ToMicrons convert, int32_t* x,
               int32_t* y, int32_t* z) {
    QelVector3 millimetres;
    if (!QelXMLReadPoint(parent, name, &millimetres)) return false;
    *x = convert(millimetres.x);
    *y = convert(millimetres.y);
    *z = convert(millimetres.z);
    return true;
}

} // namespace

bool QelXMLReadMicrons(const TiXmlElement* parent, const char* name, int32_t* microns) {
    return ReadLength(parent, name, QelMMToMicrons, microns);
}

bool QelXMLReadMicronsWide(const TiXmlElement* parent, const char* name, int32_t* microns) {
    return ReadLength(parent, name, QelMMToMicronsWide, microns);
}

bool QelXMLReadPointMicrons(const TiXmlElement* parent, const char* name, int32_t* x, int32_t* y,
                            int32_t* z) {
    return ReadPoint(parent, name, QelMMToMicrons, x, y, z);
}

bool QelXMLReadPointMicronsWide(const TiXmlElement* parent, const char* name, int32_t* x,
                                int32_t* y, int32_t* z) {
    return ReadPoint(parent, name, QelMMToMicronsWide, x, y, z);
}
