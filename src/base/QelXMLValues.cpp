#include "base/QelXMLValues.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/QelCLocale.h"

namespace {

const TiXmlElement* FindChild(const TiXmlNode* parent, const char* name) {
    const TiXmlElement* element = parent ? parent->ToElement() : nullptr;
    return element ? element->FirstChildElement(name) : nullptr;
}

bool ReadReal(const TiXmlElement* child, double* out) {
    if (!child || !child->Attribute("value")) return false;
    *out = QelXMLRealAttribute(*child, "value");
    return true;
}

bool ReadInteger(const TiXmlElement* child, const char* attribute, int* out) {
    if (!child || !child->Attribute(attribute)) return false;
    int value = 0;
    child->QueryIntAttribute(attribute, &value);
    *out = value;
    return true;
}

bool ReadReals(const TiXmlElement* child, const char* const attributes[3], double out[3]) {
    if (!child) return false;
    for (int i = 0; i < 3; ++i)
        out[i] = QelXMLRealAttribute(*child, attributes[i]);
    return true;
}

bool ReadReals(const TiXmlElement* child, const char* const attributes[3], QelVector3* out) {
    double values[3];
    if (!ReadReals(child, attributes, values)) return false;
    for (int i = 0; i < 3; ++i)
        (*out)[i] = static_cast<float>(values[i]);
    return true;
}

constexpr const char* kAxes[3] = {"X", "Y", "Z"};
constexpr const char* kColors[3] = {"R", "G", "B"};

TiXmlElement* AppendChild(TiXmlElement* parent, const char* name) {
    return parent->InsertEndChild(TiXmlElement(name))->ToElement();
}

void SetReal(TiXmlElement* element, const char* attribute, double value) {
    const QelCLocaleScope decimalPoint;
    element->SetDoubleAttribute(attribute, value);
}

int ByteFromUnit(float value) {
    const float scaled = std::round(value * 255);
    return scaled > 0 ? static_cast<int>(std::min(scaled, 255.0f)) : 0;
}

} // namespace

bool QelXMLReadDouble(const TiXmlNode* parent, const char* name, double* out) {
    return ReadReal(FindChild(parent, name), out);
}

bool QelXMLReadFloat(const TiXmlNode* parent, const char* name, float* out) {
    double value;
    if (!QelXMLReadDouble(parent, name, &value)) return false;
    *out = static_cast<float>(value);
    return true;
}

bool QelXMLReadInt(const TiXmlNode* parent, const char* name, int32_t* out) {
    return ReadInteger(FindChild(parent, name), "value", out);
}

bool QelXMLReadUInt(const TiXmlNode* parent, const char* name, uint32_t* out) {
    int32_t value;
    if (!QelXMLReadInt(parent, name, &value)) return false;
    *out = static_cast<uint32_t>(value);
    return true;
}

bool QelXMLReadFlag(const TiXmlNode* parent, const char* name, bool* out) {
    int32_t value;
    if (!ReadInteger(FindChild(parent, name), "flag", &value)) return false;
    *out = value != 0;
    return true;
}

bool QelXMLReadString(const TiXmlNode* parent, const char* name, char* out, size_t capacity) {
    return QelXMLCopyAttribute(out, capacity, FindChild(parent, name), "value");
}

bool QelXMLReadPoint(const TiXmlNode* parent, const char* name, QelVector3* out) {
    return ReadReals(FindChild(parent, name), kAxes, out);
}

bool QelXMLReadVector3d(const TiXmlNode* parent, const char* name, double out[3]) {
    return ReadReals(FindChild(parent, name), kAxes, out);
}

bool QelXMLReadColor3f(const TiXmlNode* parent, const char* name, QelVector3* out) {
    return ReadReals(FindChild(parent, name), kColors, out);
}

bool QelXMLElementReadPoint(QelVector4* out, const char* name, const TiXmlElement* element) {
    QelVector3 point;
    if (!QelXMLReadPoint(element, name, &point)) return false;
    *out = {point.x, point.y, point.z, 1};
    return true;
}

bool QelXMLElementReadColor(QelVector4* out, const char* name, const TiXmlElement* element) {
    const TiXmlElement* child = FindChild(element, name);
    QelVector4 color;
    for (int i = 0; i < 3; ++i) {
        int value;
        if (!ReadInteger(child, kColors[i], &value) || value < 0 || value > 255) return false;
        color[i] = value / 255.0f;
    }
    int alpha = 255;
    ReadInteger(child, "A", &alpha);
    if (alpha < -255 || alpha > 255) return false;
    color.w = alpha / 255.0f;
    *out = color;
    return true;
}

bool QelXMLReadFloatDefault(float* out, float fallback, const char* name,
                            const TiXmlElement* element) {
    *out = fallback;
    return QelXMLReadFloat(element, name, out);
}

bool QelXMLReadFlagDefault(bool* out, bool fallback, const char* name,
                           const TiXmlElement* element) {
    *out = fallback;
    return QelXMLReadFlag(element, name, out);
}

bool QelXMLReadColorDefault(QelVector4* out, const QelVector4& fallback, const char* name,
                            const TiXmlElement* element) {
    *out = fallback;
    return QelXMLElementReadColor(out, name, element);
}

bool QelXMLReadPointDefault(QelVector4* out, const QelVector4& fallback, const char* name,
                            const TiXmlElement* element) {
    *out = fallback;
    return QelXMLElementReadPoint(out, name, element);
}

bool QelXMLCopyAttribute(char* out, size_t capacity, const TiXmlElement* element,
                         const char* attribute) {
    if (!out || !element || capacity < 2) return false;
    const char* text = element->Attribute(attribute);
    if (!text || std::strlen(text) >= capacity) return false;
    std::strcpy(out, text);
    return true;
}

double QelXMLRealAttribute(const TiXmlElement& element, const char* name) {
    const QelCLocaleScope decimalPoint;
    double value = 0;
    element.QueryDoubleAttribute(name, &value);
    return value;
}

int QelXMLQueryFloatAttribute(const TiXmlElement* element, const char* attribute, float* out) {
    const QelCLocaleScope decimalPoint;
    return element->QueryFloatAttribute(attribute, out);
}

void QelXMLWriteFloat(float value, const char* name, TiXmlElement* parent) {
    SetReal(AppendChild(parent, name), "value", value);
}

void QelXMLWriteFlag(bool value, const char* name, TiXmlElement* parent) {
    AppendChild(parent, name)->SetAttribute("flag", value ? 1 : 0);
}

void QelXMLWriteVector3(const QelVector3& value, const char* name, TiXmlElement* parent) {
    TiXmlElement* child = AppendChild(parent, name);
    for (int i = 0; i < 3; ++i)
        SetReal(child, kAxes[i], value[i]);
}

void QelXMLWriteColor(const QelVector4& value, const char* name, TiXmlElement* parent) {
    constexpr const char* kChannels[4] = {"R", "G", "B", "A"};
    TiXmlElement* child = AppendChild(parent, name);
    for (int i = 0; i < 4; ++i)
        child->SetAttribute(kChannels[i], ByteFromUnit(value[i]));
}
