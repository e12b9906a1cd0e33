// What a printer can make of a model: its volume, its finest cells, its thinnest walls.
#pragma once

#include "records/QelBoundingBox9.h"
#include "records/print/QelPrintSettings.h"

// Whole micrometres, truncated. The product is taken in single precision: 0.35 mm gives 350, which
// a product in double precision would miss by one.
int32_t QelMMToMicrons(float millimetres);
// The same for every length within 32 bits; of a longer one it keeps the low 32 bits.
int32_t QelMMToMicronsWide(float millimetres);

// The edge length, in millimetres, of a cell of the grid in which a mesh is repaired; 1.0 when the
// quality isn't 0 to 2 or the settings allow no grid.
float QelPrintSettingsGetRepairVoxelSize(const QelPrintSettings& settings, int quality);

// Whether the model in the box, drawn at the scale, is too small to be printed properly.
bool QelPrintSettingsIsModelTooSmall(const QelBoundingBox9& box, float scale,
                                     const QelPrintSettings& settings);

// The build volume in millimetres along the scene's axes.
QelVector3 QelPrintSettingsGetVolumeForUpAxis(const QelPrintSettings& settings, uint32_t upAxis);
