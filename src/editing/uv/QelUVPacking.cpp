#include "editing/uv/QelUVPacking.h"

#include <algorithm>
#include <utility>

namespace {

std::span<QelVector2> PointsOf(const QelUVChart& chart, std::span<QelVector2> texCoords) {
    return texCoords.subspan(chart.firstTexCoord, chart.endTexCoord - chart.firstTexCoord);
}

// Packs charts side by side into strips and stacks the strips until the height matches the length.
// The next strips then go along the other two sides.
class StripPacker {
public:
    StripPacker(std::span<QelUVChart> charts, std::span<QelVector2> texCoords)
        : fTexCoords(texCoords) {
        for (QelUVChart& chart : charts)
            fWaiting.push_back(&chart);
    }

    QelVector2 Pack() {
        constexpr double kRounding = 1e-6; // a float's would be lost beside a size of many charts
        QelVector2 size = {0, 0};
        while (!fWaiting.empty()) {
            while (!fWaiting.empty() && size.x + kRounding > size.y)
                AddStrip(&size.x, &size.y, false);
            while (!fWaiting.empty() && size.y + kRounding > size.x)
                AddStrip(&size.y, &size.x, true);
        }
        return size;
    }

private:
    // `length` is the present length of the strips, `position` the start of the next one. Upright
    // strips run along v. One look at each chart is enough: what doesn't fit now won't fit into the
    // same strip later. Any chart fits into an empty one.
    void AddStrip(float* length, float* position, bool upright) {
        constexpr float kGutterScale = 0.95f, kFirstLength = 1.000001f;
        const float limit = *length == 0 ? kFirstLength : *length;
        float filled = 0, thickness = 0;
        std::vector<QelUVChart*> left;
        for (QelUVChart* chart : fWaiting) {
            if (filled != 0 && !(filled + chart->width <= limit)) {
                left.push_back(chart);
                continue;
            }
            const float chartLength = chart->width;
            thickness = std::max(thickness, chart->height);
            if (upright) {
                QelUVChartTranspose(chart, fTexCoords);
                QelUVChartPlace(chart, fTexCoords, *position, filled, kGutterScale);
            } else {
                QelUVChartPlace(chart, fTexCoords, filled, *position, kGutterScale);
            }
            filled += chartLength;
        }
        fWaiting = std::move(left);
        *length = std::max(*length, filled);
        *position += thickness;
    }

    std::span<QelVector2> fTexCoords;
    std::vector<QelUVChart*> fWaiting;
};

} // namespace

void QelUVChartNormalize(QelUVChart* chart, std::span<QelVector2> texCoords, float size) {
    for (QelVector2& point : PointsOf(*chart, texCoords))
        point = {(point.x - chart->minU) / size, (point.y - chart->minV) / size};
    chart->width /= size;
    chart->height /= size;
}

void QelUVChartTranspose(QelUVChart* chart, std::span<QelVector2> texCoords) {
    for (QelVector2& point : PointsOf(*chart, texCoords))
        point = {point.y, chart->width - point.x};
    std::swap(chart->width, chart->height);
}

void QelUVChartPlace(QelUVChart* chart, std::span<QelVector2> texCoords, float x, float y,
                     float scale) {
    chart->width *= scale;
    chart->height *= scale;
    for (QelVector2& point : PointsOf(*chart, texCoords))
        point = {scale * point.x + x, scale * point.y + y};
}

bool QelUVChartAreaGreater(const QelUVChart& a, const QelUVChart& b) {
    return a.width * a.height > b.width * b.height;
}

QelVector2 QelPackUVCharts(std::span<QelUVChart> charts, std::span<QelVector2> texCoords) {
    return StripPacker(charts, texCoords).Pack();
}
