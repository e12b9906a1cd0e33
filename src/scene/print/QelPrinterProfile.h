// The XML file that describes a 3D printer. For clients; nothing in the library calls it.
#pragma once

#include "records/print/QelPrintSettings.h"

// Reads the file at the UTF-8 path into the printer profile of the settings and keeps the job.
// Missing values get their defaults, even after a failure; the previous profile's materials are
// released.
//
// False if the file can't be read, describes no printer, or memory runs out. Throws an int if the
// points for levelling the platform are invalid (see QelReadPrintPlateLeveling).
bool QelReadPrinterProfile(const char* path, QelPrintSettings* settings);
