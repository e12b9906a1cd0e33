// The short lists in a printer profile.
#include <emmintrin.h>

#include <cstring>

#include "base/QelAssert.h"
#include "base/QelPaths.h"
#include "base/QelText.h"
#include "scene/print/QelPrintFields.h"
#include "scene/print/QelPrinterProfileElements.h"

namespace {

// Ignores case, so .PNG is accepted too; a name without an extension is refused.
bool HasImageExtension(const char* fileName) {
    const char* extension = QelFindExtension(fileName);
    if (!extension) return false;
    for (const char* image : {".jpg", ".jpeg", ".png"}) {
        if (QelStringEqualNoCase(extension, image)) return true;
    }
    return false;
}

// Checks everything before the first write, so a refused thumbnail leaves its slot untouched.
bool ReadThumbnail(const TiXmlElement& element, QelPrintThumbnail* thumbnail) {
    constexpr int kLargestSide = 4095;
    constexpr size_t kLongestName = 62;
    int width = 0;
    int height = 0;
    element.QueryIntAttribute("Width", &width);
    element.QueryIntAttribute("Height", &height);
    // A missing size is still 0 here and is refused with the rest.
    if (width < 1 || width > kLargestSide || height < 1 || height > kLargestSide) return false;
    const char* name = element.Attribute("Filename");
    if (!name || strlen(name) > kLongestName || !HasImageExtension(name)) return false;

    *thumbnail = {};
    // Fits because the length was checked above: 62 bytes and the terminator need 63 bytes in the
    // record.
    strcpy(thumbnail->Filename, name);
    thumbnail->Width = width;
    thumbnail->Height = height;
    return true;
}

// The conversion instruction has a fixed result for values out of range; a cast would be undefined.
int32_t ToMicrons(double millimetres) { return _mm_cvttsd_si32(_mm_set_sd(millimetres * 1000)); }

} // namespace

bool QelXMLReadPrinterType(const TiXmlElement* parent, const char* name, int32_t* type) {
    char text[100];
    if (!QelXMLReadString(parent, name, text, sizeof text)) return false;
    // Only these two spellings count as fused deposition; even "Fdm" gives 1.
    const bool isFusedDeposition = !strcmp(text, "fdm") || !strcmp(text, "FDM");
    *type = isFusedDeposition ? 0 : 1;
    return true;
}

void QelReadThumbnails(const TiXmlElement* element, int32_t* count,
                       QelPrintThumbnail (*thumbnails)[kQelPrintMaxThumbnails]) {
    QEL_ASSERT(element, "There is no XML element");
    if (!element) return;
    *count = 0;
    // The limit is tested before each read, so further thumbnails are ignored. Refused ones don't
    // count towards it, as their slot is used again.
    for (const TiXmlElement* child = element->FirstChildElement("Thumbnail");
         child && *count < kQelPrintMaxThumbnails; child = child->NextSiblingElement("Thumbnail")) {
        if (ReadThumbnail(*child, &(*thumbnails)[*count])) ++*count;
    }
}

bool QelReadUSBID(const TiXmlNode& node, QelPrintUSBID* id) {
    constexpr size_t kLength = 4;
    const TiXmlElement* element = node.ToElement();
    // A comment in the list has no element and ends up with null here, which is refused like a
    // missing attribute.
    const char* vendor = element ? element->Attribute("VID") : nullptr;
    const char* product = element ? element->Attribute("PID") : nullptr;
    if (!vendor || !product || strlen(vendor) != kLength || strlen(product) != kLength)
        return false;
    *id = {};
    // Copies the four characters without a terminator; any bytes after them are zero because the
    // record was cleared first.
    memcpy(id->VID, vendor, kLength);
    memcpy(id->PID, product, kLength);
    return true;
}

void QelReadPrinterHeadOffsets(const TiXmlElement& printer, QelPrintSettings* settings) {
    constexpr const char* kName = "PrinterHeadOffset";
    for (const TiXmlElement* offset = printer.FirstChildElement(kName); offset;
         offset = offset->NextSiblingElement(kName)) {
        int head;
        if (offset->QueryIntAttribute("id", &head) != TIXML_SUCCESS) continue;
        // The id becomes an array index, so one outside the range is skipped. If an id occurs
        // twice, the later offset wins.
        if (head < 0 || head >= kQelPrintHeads) continue;
        int32_t(&stored)[3] = settings->PrinterHeadOffset[head];
        // Fractions of a micron are cut off, not rounded: 0.0126 mm gives 12.
        stored[0] = ToMicrons(QelXMLRealAttribute(*offset, "X"));
        stored[1] = ToMicrons(QelXMLRealAttribute(*offset, "Y"));
        stored[2] = 0;
    }
}
