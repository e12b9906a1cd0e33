// First values of the print settings: the printer profile, the print job, and the noise of a print
// material.
#pragma once

#include "records/previews/QelVolumeNoiseDisplay.h"
#include "records/print/QelPrintSettings.h"

// For a record whose bytes mean nothing yet: a material list in it is forgotten, not released.
void QelInitPrintSettings(QelPrintSettings* settings);

// Resets the printer alone and releases its materials; the record must have been initialised once.
// Kept are the job, what the host computes for the preview, and the fields that only some printers
// have: firmware signature, baud rates, driver and upload locations, plate levelling, thumbnails.
void QelInitPrinterProfile(QelPrintSettings* settings);

// Initialises `settings`; true when there is a source. Nothing is read from the source.
bool QelResetPrintSettings(const QelPrintSettings* source, QelPrintSettings* settings);

// Takes over the printer of `source`, except for SwappedYZ, and keeps the job. The materials stay
// the source's: the destination must neither release them nor outlive them.
void QelCopyPrinterProfile(QelPrintSettings* destination, const QelPrintSettings& source);

void QelInitVolumeNoiseDisplay(QelVolumeNoiseDisplay* noise);
