// Render settings: defaults, presets, comparison and blending. What the library doesn't call is for
// clients.
#pragma once

#include <string>

#include "records/QelRenderSettings.h"

// Smooth, shadowed faces on the screen; no edges, points or volume.
void QelInitRenderSettings(QelRenderSettings* settings);
void QelInitRenderSettingsNoFaces(QelRenderSettings* settings);
// A preset from 0 to 33. Any other index draws nothing.
void QelInitRenderSettingsForMode(int mode, QelRenderSettings* settings);

// The process's own copies of the first two, for the host's calling thread. The setters replace
// them.
QelRenderSettings* QelGetDefaultRenderSettings();
QelRenderSettings* QelGetEmptyRenderSettings();
void QelSetDefaultRenderSettings(const QelRenderSettings& settings);
void QelSetEmptyRenderSettings(const QelRenderSettings& settings);

// Ignores the projection and the switches after it, and the transfer tables unless the volume uses
// them.
bool QelRenderSettingsEqual(const QelRenderSettings& a, const QelRenderSettings& b);
// Whether both draw the same edges and points, or none.
bool QelRenderSettingsHaveSameLines(const QelRenderSettings& a, const QelRenderSettings& b);

// Blends colours, sizes and stereo values; styles and switches are a's.
QelRenderSettings QelInterpolateRenderSettings(const QelRenderSettings& a,
                                               const QelRenderSettings& b, double t);

// The name of a face style, for the log.
std::string QelGetRenderStyleName(uint64_t style);

// To at most 5.
void QelRenderSettingsClampQualityFactor(QelRenderSettings* settings);
