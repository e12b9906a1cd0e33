// Tables that map the child elements of an XML element to the fields of a record. The field's type
// determines how its value is written, except for lengths and colours. Missing or invalid elements
// leave their fields alone.
#pragma once

#include <tinyxml.h>

#include "base/QelXMLValues.h"
#include "records/QelTypes.h"

// A length in millimetres, stored in micrometres. False, with the destination unchanged, if the
// value can't be read.
bool QelXMLReadMicrons(const TiXmlElement* parent, const char* name, int32_t* microns);
bool QelXMLReadPointMicrons(const TiXmlElement* parent, const char* name, int32_t* x, int32_t* y,
                            int32_t* z);
// The same with QelMMToMicronsWide. For clients.
bool QelXMLReadMicronsWide(const TiXmlElement* parent, const char* name, int32_t* microns);
bool QelXMLReadPointMicronsWide(const TiXmlElement* parent, const char* name, int32_t* x,
                                int32_t* y, int32_t* z); // for clients

template <class Record>
struct QelPrintField {
    const char* element;
    void (*read)(const TiXmlElement& parent, const char* element, Record* record);
};

template <class Record, size_t N>
void QelReadPrintFields(const TiXmlElement& parent, const QelPrintField<Record> (&fields)[N],
                        Record* record) {
    for (const QelPrintField<Record>& field : fields)
        field.read(parent, field.element, record);
}

// One overload for each type of field.
class QelPrintValue {
public:
    static void Read(const TiXmlElement& parent, const char* element, int32_t* value) {
        QelXMLReadInt(&parent, element, value);
    }
    static void Read(const TiXmlElement& parent, const char* element, uint32_t* value) {
        QelXMLReadUInt(&parent, element, value);
    }
    static void Read(const TiXmlElement& parent, const char* element, float* value) {
        QelXMLReadFloat(&parent, element, value);
    }
    static void Read(const TiXmlElement& parent, const char* element, double* value) {
        QelXMLReadDouble(&parent, element, value);
    }
    static void Read(const TiXmlElement& parent, const char* element, uint8_t* value) {
        bool flag;
        if (QelXMLReadFlag(&parent, element, &flag)) *value = flag;
    }
    static void Read(const TiXmlElement& parent, const char* element, QelVector3* value) {
        QelXMLReadPoint(&parent, element, value);
    }
    static void Read(const TiXmlElement& parent, const char* element, double (*value)[3]) {
        QelXMLReadVector3d(&parent, element, *value);
    }
    template <size_t N>
    static void Read(const TiXmlElement& parent, const char* element, char (*value)[N]) {
        QelXMLReadString(&parent, element, *value, N);
    }

    static void ReadMicrons(const TiXmlElement& parent, const char* element, int32_t* value) {
        QelXMLReadMicrons(&parent, element, value);
    }
    static void ReadMicrons(const TiXmlElement& parent, const char* element, int32_t (*value)[3]) {
        QelXMLReadPointMicrons(&parent, element, *value, *value + 1, *value + 2);
    }
};

template <auto Member>
struct QelPrintFieldReader;

template <class Record, class Value, Value Record::*Member>
struct QelPrintFieldReader<Member> {
    static void Plain(const TiXmlElement& parent, const char* element, Record* record) {
        QelPrintValue::Read(parent, element, &(record->*Member));
    }
    static void Microns(const TiXmlElement& parent, const char* element, Record* record) {
        QelPrintValue::ReadMicrons(parent, element, &(record->*Member));
    }
    static void Color(const TiXmlElement& parent, const char* element, Record* record) {
        QelXMLReadColor3f(&parent, element, &(record->*Member));
    }
};

// Table rows for elements with the name of their field.
#define QEL_PRINT_PLAIN(record, field) \
    { #field, QelPrintFieldReader < &record::field> ::Plain }
#define QEL_PRINT_MICRONS(record, field) \
    { #field, QelPrintFieldReader < &record::field> ::Microns }
#define QEL_PRINT_COLOR(record, field) \
    { #field, QelPrintFieldReader < &record::field> ::Color }
