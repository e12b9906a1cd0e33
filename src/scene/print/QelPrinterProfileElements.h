// Readers for the elements of a printer profile. Missing or invalid values leave their fields alone
// unless a comment says otherwise.
#pragma once

#include <tinyxml.h>

#include "records/print/QelPrintMaterial.h"
#include "records/print/QelPrintSettings.h"

// 0 for fused deposition, 1 for any other kind of printer.
bool QelXMLReadPrinterType(const TiXmlElement* parent, const char* name, int32_t* type);

// Images for the printer's display.
void QelReadThumbnails(const TiXmlElement* element, int32_t* count,
                       QelPrintThumbnail (*thumbnails)[kQelPrintMaxThumbnails]);
bool QelReadUSBID(const TiXmlNode& node, QelPrintUSBID* id);
void QelReadPrinterHeadOffsets(const TiXmlElement& printer, QelPrintSettings* settings);

// The element of a quality (0 high, 1 medium, 2 low), or null.
const TiXmlElement* QelFindQualityElement(const TiXmlElement& printer, int quality);
// Values missing from the high quality are derived from others; lower ones keep theirs.
void QelReadQualitySettings(const TiXmlElement& element, int quality, QelPrintSettings* settings);
void QelReadLatticeFillPattern(const TiXmlElement& quality, QelPrintQualityMesh* mesh);

void QelReadSupportSettings(const TiXmlElement& element, QelPrintSupports* supports);
// 0 square, 1 L-shape.
int32_t QelReadTopConnectorShape(const TiXmlElement& element);

// Overwrites the whole record, starting from the defaults. False if the node isn't an element or
// has no name.
bool QelReadPrintMaterial(const TiXmlNode& node, QelPrintMaterial* material);
void QelReadVolumeNoiseDisplay(const TiXmlElement* element, QelVolumeNoiseDisplay* noise);

// Overwrites the block, which is empty without an element or rivets. Throws 1 for a rivet outside
// the platform, 2 without a usable rivet, and 3 for a child that isn't an element, a checkpoint far
// from all rivets or a missing list of checkpoints.
void QelReadPrintPlateLeveling(QelPrintPlateLeveling* leveling, const TiXmlElement* element);
