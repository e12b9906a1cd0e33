// Draws convex polygons into the host's pixels without OpenGL.
//
// One pass from the top row to the bottom one follows the polygon's left and right chains of edges
// and fills the span between them. What a pixel gets is up to the caller: Draw() is a template, so
// that the caller's function becomes part of the loop.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <span>

#include "math/float4.h"
#include "math/matrix/QelSSEMatrix.h"
#include "records/QelDrawBuffer.h"

// A corner in the unit square of the whole scene: u grows to the right, v upwards.
template <int kValues>
struct QelRasterVertex {
    float u, v;
    std::array<float4, kValues> values; // interpolated over the polygon
};

// The corner where the matrix puts it, divided by its w.
template <int kValues>
QelRasterVertex<kValues> operator*(const QelSSEMatrix& m, const QelRasterVertex<kValues>& corner) {
    const float4 place = m * float4(corner.u, corner.v, 0, 1);
    return {place.x / place.w, place.y / place.w, corner.values};
}

class QelSimpleRasterizer {
public:
    static constexpr int kMaxVertices = 8;

    // Clears the tile of the buffer, whose rows are then packed: rowBytes is the width times the
    // size of a pixel. Draws nothing when the buffer has no pixels or an empty tile.
    explicit QelSimpleRasterizer(const QelDrawBuffer& destination);

    int64_t RowBytes() const { return fRowBytes; }
    int BytesPerPixel() const { return fBytesPerPixel; }

    // Fills the tile with one colour, as packed by QelPackColor(). For 8-bit channels.
    void Fill(uint32_t color);

    // Calls write(values, pixel) for each pixel whose centre the polygon covers. Corners that
    // aren't finite or are absurdly far away make it draw nothing; so do more than kMaxVertices.
    template <int kValues, typename Write>
    void Draw(std::span<const QelRasterVertex<kValues>> corners, Write&& write) const;

    // The same for a line, whose width is in pixels. Its ends are cut off square.
    template <int kValues, typename Write>
    void DrawLine(const QelRasterVertex<kValues>& from, const QelRasterVertex<kValues>& to,
                  float width, Write&& write) const;

private:
    template <int kValues>
    using Values = std::array<float4, kValues>;

    // A corner in pixels of the scene, y downwards. Whole numbers are the centres of columns, but
    // the upper edges of rows.
    template <int kValues>
    struct Corner {
        double x, y;
        Values<kValues> values;
    };

    // One side of the polygon on its way down. Valid for rows before `endRow`.
    template <int kValues>
    struct Edge {
        int corner, endRow;
        float x, xStep;
        Values<kValues> values, steps;

        // Goes on to the edge that crosses the row. False when the chain ends above it.
        bool Enter(std::span<const Corner<kValues>> corners, int direction, int row, int* budget);
        void NextRow() {
            x += xStep;
            for (int i = 0; i < kValues; ++i)
                values[i] += steps[i];
        }
    };

    template <int kValues, typename Write>
    void DrawSpan(int row, const Edge<kValues>& left, const Edge<kValues>& right,
                  Write& write) const;

    // The slope of an edge from farther away can overflow, and then has no column. NaN fails too.
    static bool IsWithinReach(float position) { return std::fabs(position) <= 1e12f; }

    static int Row(double y) { return int(std::clamp(std::floor(y + 0.5), -1e9, 1e9)); }

    uint8_t* fPixels = nullptr;
    int64_t fRowBytes = 0;
    int fBytesPerPixel = 0;
    QelRect fTile{};
    double fWidth = 0, fHeight = 0; // of the scene
};

// Blue, green, red and alpha from the lowest byte up. Channels are 0 to 255 and lose their
// fraction.
inline uint32_t QelPackColor(const float4& color) {
    const __m128i rgba = _mm_cvttps_epi32(Max(float4(0.0f), Min(float4(255.0f), color)));
    const __m128i bgra = _mm_shuffle_epi32(rgba, _MM_SHUFFLE(3, 0, 1, 2));
    const __m128i words = _mm_packs_epi32(bgra, bgra);
    return uint32_t(_mm_cvtsi128_si32(_mm_packus_epi16(words, words)));
}

// For Draw(): shows where a pixel lies on a map, x as red and y as green. For 8-bit channels. For
// clients.
inline void QelWriteCoordinates(const std::array<float4, 1>& place, uint8_t* pixel) {
    const uint32_t color =
        QelPackColor({std::round(place[0].x * 255), std::round(place[0].y * 255), 0, 255});
    std::memcpy(pixel, &color, sizeof color);
}

template <int kValues>
bool QelSimpleRasterizer::Edge<kValues>::Enter(std::span<const Corner<kValues>> corners,
                                               int direction, int row, int* budget) {
    const int count = int(corners.size());
    while (row >= endRow) {
        if (--*budget < 0) return false;
        const Corner<kValues>& a = corners[corner];
        corner = (corner + direction + count) % count;
        const Corner<kValues>& b = corners[corner];
        endRow = Row(b.y);
        if (row >= endRow) continue;
        const double height = b.y - a.y;
        const double toCentre = row + 0.5 - a.y;
        xStep = float((b.x - a.x) / height);
        x = float(a.x + (b.x - a.x) / height * toCentre);
        const float share = float(1 / height), start = float(toCentre / height);
        for (int i = 0; i < kValues; ++i) {
            const float4 change = b.values[i] - a.values[i];
            steps[i] = change * share;
            values[i] = a.values[i] + change * start;
        }
    }
    return true;
}

template <int kValues, typename Write>
void QelSimpleRasterizer::DrawSpan(int row, const Edge<kValues>& left, const Edge<kValues>& right,
                                   Write& write) const {
    // Columns in (left, right]; clamped first, since an edge may leave the range of integers.
    const float lowest = float(fTile.left) - 1, highest = float(fTile.right);
    const int first = int(std::floor(std::clamp(left.x, lowest, highest))) + 1;
    const int last = int(std::floor(std::clamp(right.x, lowest, highest - 1)));
    if (first > last) return;

    const float width = right.x - left.x;
    const float share = width > 0 ? 1 / width : 0;
    Values<kValues> values, steps;
    for (int i = 0; i < kValues; ++i) {
        steps[i] = (right.values[i] - left.values[i]) * share;
        values[i] = left.values[i] + steps[i] * (float(first) - left.x);
    }
    uint8_t* pixel =
        fPixels + (row - fTile.top) * fRowBytes + int64_t(first - fTile.left) * fBytesPerPixel;
    for (int column = first; column <= last; ++column, pixel += fBytesPerPixel) {
        write(values, pixel);
        for (int i = 0; i < kValues; ++i)
            values[i] += steps[i];
    }
}

template <int kValues, typename Write>
void QelSimpleRasterizer::Draw(std::span<const QelRasterVertex<kValues>> corners,
                               Write&& write) const {
    if (!fPixels || corners.size() < 3 || corners.size() > kMaxVertices) return;

    std::array<Corner<kValues>, kMaxVertices> scaled;
    int top = 0;
    double lowestX = HUGE_VAL, highestX = -HUGE_VAL;
    for (int i = 0; i < int(corners.size()); ++i) {
        if (!IsWithinReach(corners[i].u) || !IsWithinReach(corners[i].v)) return;
        scaled[i] = {fWidth * corners[i].u - 0.5, fHeight * (1.0 - corners[i].v),
                     corners[i].values};
        lowestX = std::min(lowestX, scaled[i].x);
        highestX = std::max(highestX, scaled[i].x);
        if (scaled[i].y < scaled[top].y) top = i;
    }
    if (highestX < fTile.left || lowestX >= fTile.right) return;

    const std::span<const Corner<kValues>> chain(scaled.data(), corners.size());
    int row = std::max(Row(scaled[top].y), int(fTile.top));
    int budget = int(corners.size()); // edges of the polygon
    Edge<kValues> left, right;
    left.corner = right.corner = top;
    left.endRow = right.endRow = row;
    for (; row < fTile.bottom; ++row) {
        if (!left.Enter(chain, -1, row, &budget) || !right.Enter(chain, 1, row, &budget)) return;
        if (left.x <= right.x)
            DrawSpan(row, left, right, write);
        else
            DrawSpan(row, right, left, write);
        left.NextRow();
        right.NextRow();
    }
}

template <int kValues, typename Write>
void QelSimpleRasterizer::DrawLine(const QelRasterVertex<kValues>& from,
                                   const QelRasterVertex<kValues>& to, float width,
                                   Write&& write) const {
    const double across = fWidth * (to.u - from.u), up = fHeight * (to.v - from.v);
    const double length = std::hypot(across, up);
    if (!(length > 0)) return;
    const float besideU = float(-up / length * width / 2 / fWidth);
    const float besideV = float(across / length * width / 2 / fHeight);
    const auto beside = [&](const QelRasterVertex<kValues>& end, float side) {
        return QelRasterVertex<kValues>{end.u + side * besideU, end.v + side * besideV, end.values};
    };
    const QelRasterVertex<kValues> corners[] = {beside(from, -1), beside(to, -1), beside(to, 1),
                                                beside(from, 1)};
    Draw(std::span<const QelRasterVertex<kValues>>(corners), write);
}
