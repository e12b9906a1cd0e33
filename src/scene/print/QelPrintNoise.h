// The noise that makes the preview of a print look printed.
#pragma once

#include "records/previews/QelVolumeNoiseDisplay.h"

struct QelPrintSettings;

// That of the primary print material, where the file kNoiseOverrideFile in the host's folder
// doesn't say otherwise.
QelVolumeNoiseDisplay QelFindPrintNoise(const QelPrintSettings& settings);
