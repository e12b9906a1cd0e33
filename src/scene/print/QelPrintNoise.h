// The noise that makes a preview look printed.
#pragma once

#include "records/previews/QelVolumeNoiseDisplay.h"

struct QelPrintSettings;

// The noise of the primary print material, unless the file kNoiseOverrideFile in the host's folder
// overrides it.
QelVolumeNoiseDisplay QelFindPrintNoise(const QelPrintSettings& settings);
