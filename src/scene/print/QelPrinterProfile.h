// The XML file that describes a 3D printer.
#pragma once

#include "records/print/QelPrintSettings.h"

// Reads the file at the UTF-8 path into the printer profile of the settings and keeps the job. What
// the file leaves out has its default, also after a failure; the materials of the profile before
// are released.
//
// False when the file can't be read, describes no printer, or memory runs out. Throws an int when
// the points for levelling the platform make no sense (see QelReadPrintPlateLeveling).
bool QelReadPrinterProfile(const char* path, QelPrintSettings* settings);
