// The noise that makes a previewed surface look printed.
#pragma once

#include "records/QelTypes.h"

// Groups an on/off byte and four float factors into a flat 20-byte record without pointers, so a
// plain copy carries the whole setting; pad1 fills bytes 1 to 3 to start the floats at 4.
struct QelVolumeNoiseDisplay {
    uint8_t NoiseOn;
    uint8_t pad1[3];
    float HigherFrequencyMagnitudeReduction;
    float HigherFrequencyLookupOffset;
    float CubicCentimeterLookupScale;
    float NoiseMagnitude;
};

QEL_RECORD_SIZE(QelVolumeNoiseDisplay, 20);
QEL_RECORD_OFFSET(QelVolumeNoiseDisplay, NoiseOn, 0);
QEL_RECORD_OFFSET(QelVolumeNoiseDisplay, HigherFrequencyMagnitudeReduction, 4);
QEL_RECORD_OFFSET(QelVolumeNoiseDisplay, HigherFrequencyLookupOffset, 8);
QEL_RECORD_OFFSET(QelVolumeNoiseDisplay, CubicCentimeterLookupScale, 12);
QEL_RECORD_OFFSET(QelVolumeNoiseDisplay, NoiseMagnitude, 16);
