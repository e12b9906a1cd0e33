// A printer's limits: build volume, smallest cells and thinnest walls.
#pragma once

#include "records/QelBoundingBox9.h"
#include "records/print/QelPrintSettings.h"

// Whole micrometres, truncated. Multiplies in single precision: 0.35 mm gives 350, but 349 in
// double precision.
int32_t QelMMToMicrons(float millimetres);
// The same for all lengths that fit 32 bits; of longer ones only the low 32 bits are kept.
int32_t QelMMToMicronsWide(float millimetres);

// The edge length, in millimetres, of a cell of the grid for mesh repairs. 1.0 if the quality isn't
// 0 to 2 or the settings allow no grid. For clients.
float QelPrintSettingsGetRepairVoxelSize(const QelPrintSettings& settings, int quality);

// Whether the model in the box is too small at this scale to be printed properly.
bool QelPrintSettingsIsModelTooSmall(const QelBoundingBox9& box, float scale,
                                     const QelPrintSettings& settings); // for clients

// The build volume in millimetres along the scene's axes. For clients.
QelVector3 QelPrintSettingsGetVolumeForUpAxis(const QelPrintSettings& settings, uint32_t upAxis);
