// Blocks of render settings: defaults, presets, comparison and blending.
#pragma once

#include <string>

#include "records/QelRenderSettings.h"

// Smooth, shadowed faces on the screen; no edges, points or volume.
void QelInitRenderSettings(QelRenderSettings* settings);
void QelInitRenderSettingsNoFaces(QelRenderSettings* settings);
// One of the presets 0 to 33. Nothing is drawn with any other index.
void QelInitRenderSettingsForMode(int mode, QelRenderSettings* settings);

// The process's own copies of the first two, for the host's calling thread. The setters replace
// them.
QelRenderSettings* QelGetDefaultRenderSettings();
QelRenderSettings* QelGetEmptyRenderSettings();
void QelSetDefaultRenderSettings(const QelRenderSettings& settings);
void QelSetEmptyRenderSettings(const QelRenderSettings& settings);

// The projection and the switches after it don't count, nor do the transfer tables unless the
// volume is drawn with them.
bool QelRenderSettingsEqual(const QelRenderSettings& a, const QelRenderSettings& b);

// Blends colours, sizes and stereo values; styles and switches are a's.
QelRenderSettings QelInterpolateRenderSettings(const QelRenderSettings& a,
                                               const QelRenderSettings& b, double t);

// The name of a face style, for the log.
std::string QelGetRenderStyleName(uint64_t style);

// To at most 5.
void QelRenderSettingsClampQualityFactor(QelRenderSettings* settings);
