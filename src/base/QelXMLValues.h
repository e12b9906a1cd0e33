// Single values in the engine's XML files. Each is a child element named after the value: numbers
// and texts are in its attribute "value", flags in "flag", points in "X", "Y" and "Z", colours in
// "R", "G", "B" and "A". Numbers have a decimal point in every locale. What the library doesn't
// call is for clients.
#pragma once

#include <tinyxml.h>

#include <cstddef>
#include <cstdint>

#include "records/QelTypes.h"

// Readers. False if the parent is null or not an element, has no such child, or the child lacks its
// attribute; the destination then keeps its value. Malformed numbers and missing coordinates read
// as 0.
bool QelXMLReadDouble(const TiXmlNode* parent, const char* name, double* out);
bool QelXMLReadFloat(const TiXmlNode* parent, const char* name, float* out);
bool QelXMLReadInt(const TiXmlNode* parent, const char* name, int32_t* out);
bool QelXMLReadUInt(const TiXmlNode* parent, const char* name, uint32_t* out);
bool QelXMLReadFlag(const TiXmlNode* parent, const char* name, bool* out);
bool QelXMLReadString(const TiXmlNode* parent, const char* name, char* out, size_t capacity);
bool QelXMLReadPoint(const TiXmlNode* parent, const char* name, QelVector3* out);
bool QelXMLReadVector3d(const TiXmlNode* parent, const char* name, double out[3]);
bool QelXMLReadColor3f(const TiXmlNode* parent, const char* name, QelVector3* out); // not scaled

// The same with w = 1.
bool QelXMLElementReadPoint(QelVector4* out, const char* name, const TiXmlElement* element);

// Whole numbers from 0 to 255, scaled to 0 to 1. A missing alpha is 1, and alphas down to -255 are
// legal. Any other number fails and leaves the destination alone.
bool QelXMLElementReadColor(QelVector4* out, const char* name, const TiXmlElement* element);

// Stores the default, then reads. The missing coordinates of a point become 0, not the default's.
bool QelXMLReadFloatDefault(float* out, float fallback, const char* name,
                            const TiXmlElement* element);
bool QelXMLReadFlagDefault(bool* out, bool fallback, const char* name, const TiXmlElement* element);
bool QelXMLReadColorDefault(QelVector4* out, const QelVector4& fallback, const char* name,
                            const TiXmlElement* element);
bool QelXMLReadPointDefault(QelVector4* out, const QelVector4& fallback, const char* name,
                            const TiXmlElement* element);

// False, with the destination unchanged, if the attribute is missing or too long.
bool QelXMLCopyAttribute(char* out, size_t capacity, const TiXmlElement* element,
                         const char* attribute);

// A real attribute of the element itself; 0 if it is missing or not a number.
double QelXMLRealAttribute(const TiXmlElement& element, const char* name);

// TinyXML's result code. The destination is written on success only.
int QelXMLQueryFloatAttribute(const TiXmlElement* element, const char* attribute, float* out);

// Writers. Each appends a new child. Real numbers keep six significant digits.
void QelXMLWriteFloat(float value, const char* name, TiXmlElement* parent);
void QelXMLWriteFlag(bool value, const char* name, TiXmlElement* parent);
void QelXMLWriteVector3(const QelVector3& value, const char* name, TiXmlElement* parent);
void QelXMLWriteColor(const QelVector4& value, const char* name, TiXmlElement* parent);
