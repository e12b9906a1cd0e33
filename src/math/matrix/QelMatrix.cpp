#include "math/matrix/QelMatrix.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <iterator>
#include <limits>

#include "base/QelAssert.h"
#include "math/QelSSEVector.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"

namespace {

bool NearlyEqual(const QelSSEMatrix& a, const QelSSEMatrix& b, int rows, int columns) {
    constexpr double kTiny = 1e-15;
    for (int c = 0; c < columns; ++c) {
        for (int r = 0; r < rows; ++r) {
            if (!(std::fabs(a[4 * c + r] - b[4 * c + r]) < kTiny)) return false;
        }
    }
    return true;
}

int32_t ToPixel(float x) {
    if (!(x > -0x1p31f)) return std::numeric_limits<int32_t>::min();
    return x < 0x1p31f ? static_cast<int32_t>(x) : std::numeric_limits<int32_t>::max();
}

} // namespace

QelBoundingBox9 TransformBox(const QelSSEMatrix& m, const QelBoundingBox9& box) {
    QelVector3 low = {1e8f, 1e8f, 1e8f}, high = {-1e8f, -1e8f, -1e8f};
    for (int corner = 0; corner < 8; ++corner) {
        const QelVector3 p =
            TransformPoint(m, {corner & 1 ? box.xMax : box.xMin, corner & 2 ? box.yMax : box.yMin,
                               corner & 4 ? box.zMax : box.zMin});
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], p[axis]);
            high[axis] = std::max(high[axis], p[axis]);
        }
    }
    const QelVector3 centre = 0.5f * (low + high);
    return {low.x, high.x, centre.x, low.y, high.y, centre.y, low.z, high.z, centre.z};
}

QelRect TransformRect(const QelSSEMatrix& m, const QelRect& rect) {
    const auto transform = [&m](int32_t x, int32_t y) {
        return m * float4(static_cast<float>(x), static_cast<float>(y), 0, 1);
    };
    const float4 a = transform(rect.left, rect.top), b = transform(rect.right, rect.bottom);
    return {ToPixel(QelRound(std::min(a.y, b.y))), ToPixel(QelRound(std::min(a.x, b.x))),
            ToPixel(QelRound(std::max(a.y, b.y))), ToPixel(QelRound(std::max(a.x, b.x)))};
}

QelSSEMatrix RotationX(float radians) {
    const float c = std::cos(radians), s = std::sin(radians);
    return {{{1, 0, 0, 0}, {0, c, s, 0}, {0, -s, c, 0}, {0, 0, 0, 1}}};
}

QelSSEMatrix RotationY(float radians) {
    const float c = std::cos(radians), s = std::sin(radians);
    return {{{c, 0, -s, 0}, {0, 1, 0, 0}, {s, 0, c, 0}, {0, 0, 0, 1}}};
}

QelSSEMatrix RotationZ(float radians) {
    const float c = std::cos(radians), s = std::sin(radians);
    return {{{c, s, 0, 0}, {-s, c, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
}

QelSSEMatrix RotationXYZ(const QelVector3& radians) {
    return RotationZ(radians.z) * RotationY(radians.y) * RotationX(radians.x);
}

QelSSEMatrix FromAxes(const QelVector3& x, const QelVector3& y, const QelVector3& z,
                      const QelVector3& translation) {
    return {{ToDirection(x), ToDirection(y), ToDirection(z), ToPoint(translation)}};
}

std::optional<QelSSEMatrix> RectToRect(const QelRect& from, const QelRect& to) {
    // Differences of pixel positions always fit a double.
    const double fromWidth = double(from.right) - from.left;
    const double fromHeight = double(from.bottom) - from.top;
    const double toWidth = double(to.right) - to.left;
    const double toHeight = double(to.bottom) - to.top;
    if (fromWidth == 0 || fromHeight == 0 || toWidth == 0 || toHeight == 0) return std::nullopt;

    const double sx = toWidth / fromWidth, sy = toHeight / fromHeight;
    QelSSEMatrix m = QelSSEMatrix::Scaling(static_cast<float>(sx), static_cast<float>(sy), 1);
    m[12] = static_cast<float>(to.left - from.left * sx);
    m[13] = static_cast<float>(to.top - from.top * sy);
    return m;
}

QelSSEMatrix SceneUp(uint32_t upAxis) {
    if (upAxis != 0) return QelSSEMatrix::Identity();
    return {{{1, 0, 0, 0}, {0, 0, -1, 0}, {0, 1, 0, 0}, {0, 0, 0, 1}}}; // takes z to y
}

QelSSEMatrix SceneUpInverse(uint32_t upAxis) {
    if (upAxis != 1) return QelSSEMatrix::Identity();
    return {{{1, 0, 0, 0}, {0, 0, 1, 0}, {0, -1, 0, 0}, {0, 0, 0, 1}}}; // takes y to z
}

std::optional<QelSSEMatrix> AffineInverse(const QelSSEMatrix& m) {
    QelSSEMatrix affine = m;
    for (int c = 0; c < 4; ++c)
        affine.columns[c].w = c == 3;
    const std::optional<QelSSEMatrix> inverse = Inverse(affine);
    QEL_ASSERT(inverse.has_value(), "The matrix can't be inverted");
    return inverse;
}

float Determinant3x3(const QelSSEMatrix& m) {
    return Dot3(Cross(m.columns[0], m.columns[1]), m.columns[2]);
}

bool IsIdentity(const QelSSEMatrix& m) { return NearlyEqual(m, QelSSEMatrix::Identity(), 4, 4); }

bool HasIdentityAxes(const QelSSEMatrix& m) {
    return NearlyEqual(m, QelSSEMatrix::Identity(), 3, 3);
}

bool IsZero(const QelSSEMatrix& m) { return NearlyEqual(m, QelMatrix{}, 4, 4); }

float DistanceSquared(const QelSSEMatrix& a, const QelSSEMatrix& b) {
    float sum = 0;
    for (int c = 0; c < 4; ++c) {
        const float4 difference = a.columns[c] - b.columns[c];
        sum += Dot4(difference, difference);
    }
    return sum;
}

void Print(const QelSSEMatrix& m) {
    // Not printf, whose decimal point depends on the locale.
    for (int row = 0; row < 4; ++row) {
        char line[4 * 64];
        char* end = line;
        for (int column = 0; column < 4; ++column) {
            end = std::to_chars(end, std::end(line), static_cast<double>(m[row + 4 * column]),
                                std::chars_format::fixed, 5)
                      .ptr;
            *end++ = column < 3 ? ' ' : '\n';
        }
        std::fwrite(line, 1, end - line, stdout);
    }
}
