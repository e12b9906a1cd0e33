// Single values in the engine's XML files. Each is a child element with the value's name; numbers
// and texts sit in its attribute "value", flags in "flag", points in "X", "Y" and "Z", colours in
// "R", "G", "B" and "A". Numbers have a decimal point in every locale.
#pragma once

#include <tinyxml.h>

#include <cstddef>
#include <cstdint>

#include "records/QelTypes.h"

// Readers. False when the parent is NULL or no element, when it has no such child, or when the
// child lacks its one attribute; the destination then keeps its value, and so its default. Text
// that is no number reads as 0, and so does a missing coordinate.
bool QelXMLReadDouble(const TiXmlNode* parent, const char* name, double* out);
bool QelXMLReadFloat(const TiXmlNode* parent, const char* name, float* out);
bool QelXMLReadInt(const TiXmlNode* parent, const char* name, int32_t* out);
bool QelXMLReadUInt(const TiXmlNode* parent, const char* name, uint32_t* out);
bool QelXMLReadFlag(const TiXmlNode* parent, const char* name, bool* out);
bool QelXMLReadString(const TiXmlNode* parent, const char* name, char* out, size_t capacity);
bool QelXMLReadPoint(const TiXmlNode* parent, const char* name, QelVector3* out);
bool QelXMLReadVector3d(const TiXmlNode* parent, const char* name, double out[3]);
bool QelXMLReadColor3f(const TiXmlNode* parent, const char* name, QelVector3* out); // not scaled

// The same for elements, in the argument order of the overlay's colour schemes.
bool QelXMLElementReadFloat(float* out, const char* name, const TiXmlElement* element);
bool QelXMLElementReadDouble(double* out, const char* name, const TiXmlElement* element);
bool QelXMLElementReadInt(int32_t* out, const char* name, const TiXmlElement* element);
bool QelXMLElementReadFlag(bool* out, const char* name, const TiXmlElement* element);
bool QelXMLElementReadPoint(QelVector4* out, const char* name, const TiXmlElement* element); // w 1
bool QelXMLElementReadVector3d(double out[3], const char* name, const TiXmlElement* element);
bool QelXMLElementReadColor3f(QelVector3* out, const char* name, const TiXmlElement* element);

// Whole numbers from 0 to 255, read as 0 to 1. A missing alpha is 1, and one down to -255 is legal.
// Any other number fails and leaves the destination as it is.
bool QelXMLElementReadColor(QelVector4* out, const char* name, const TiXmlElement* element);

// Store the default first, then read. A point that is there takes nothing from its default: its
// missing coordinates become 0.
bool QelXMLReadFloatDefault(float* out, float fallback, const char* name,
                            const TiXmlElement* element);
bool QelXMLReadFlagDefault(bool* out, bool fallback, const char* name, const TiXmlElement* element);
bool QelXMLReadColorDefault(QelVector4* out, const QelVector4& fallback, const char* name,
                            const TiXmlElement* element);
bool QelXMLReadPointDefault(QelVector4* out, const QelVector4& fallback, const char* name,
                            const TiXmlElement* element);

// False, with the destination unchanged, when the attribute is missing or its text doesn't fit.
bool QelXMLCopyAttribute(char* out, size_t capacity, const TiXmlElement* element,
                         const char* attribute);

// TinyXML's result code. The destination is written on success only.
int QelXMLQueryFloatAttribute(const TiXmlElement* element, const char* attribute, float* out);

// Writers. Each appends a new child. Real numbers keep six significant digits.
void QelXMLWriteFloat(float value, const char* name, TiXmlElement* parent);
void QelXMLWriteFlag(bool value, const char* name, TiXmlElement* parent);
void QelXMLWriteVector3(const QelVector3& value, const char* name, TiXmlElement* parent);
void QelXMLWriteColor(const QelVector4& value, const char* name, TiXmlElement* parent);
