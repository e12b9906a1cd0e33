// Moves finished charts and packs them side by side. `texCoords` belong to the mesh's layout; each
// function changes the chart's own ones and its rectangle.
#pragma once

#include <span>

#include "editing/uv/QelUVChart.h"

// Moves the chart's lower left corner to the origin and divides by `size`.
void QelUVChartNormalize(QelUVChart* chart, std::span<QelVector2> texCoords, float size);

// Exchanges the axes of a normalised chart.
void QelUVChartTranspose(QelUVChart* chart, std::span<QelVector2> texCoords);

// Scales a normalised chart and moves its corner to (x, y).
void QelUVChartPlace(QelUVChart* chart, std::span<QelVector2> texCoords, float x, float y,
                     float scale);

bool QelUVChartAreaGreater(const QelUVChart& a, const QelUVChart& b);

// Packs the charts into a nearly square rectangle at the origin, with gaps between them. They must
// be sorted by area and normalised to a largest side of 1. Returns the rectangle's size.
QelVector2 QelPackUVCharts(std::span<QelUVChart> charts, std::span<QelVector2> texCoords);
