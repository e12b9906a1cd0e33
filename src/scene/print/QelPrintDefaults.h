// Default values of the print settings: printer profile, print job, and the noise of a print
// material.
#pragma once

#include "records/previews/QelVolumeNoiseDisplay.h"
#include "records/print/QelPrintSettings.h"

// For an uninitialised record: a material list in it is forgotten, not released.
void QelInitPrintSettings(QelPrintSettings* settings);

// Resets only the printer and releases its materials; the record must be initialised. Keeps the
// job, the host's preview values, and the fields that only some printers have: firmware signature,
// baud rates, driver and upload locations, plate levelling, thumbnails.
void QelInitPrinterProfile(QelPrintSettings* settings);

// Initialises `settings`. Returns whether there is a source, from which nothing is read. For
// clients.
bool QelResetPrintSettings(const QelPrintSettings* source, QelPrintSettings* settings);

// Copies the printer of `source`, except for SwappedYZ, and keeps the job. The materials still
// belong to the source: the destination must neither release nor outlive them. For clients.
void QelCopyPrinterProfile(QelPrintSettings* destination, const QelPrintSettings& source);

void QelInitVolumeNoiseDisplay(QelVolumeNoiseDisplay* noise);
