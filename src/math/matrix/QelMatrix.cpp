#include "math/matrix/QelMatrix.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <iterator>
#include <limits>

#include "math/QelScalar.h"

namespace {

constexpr double kTiny = 1e-15;

bool NearlyEqual(const QelMatrix& a, const QelMatrix& b, int rows, int columns) {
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

void QelMatrixFromDoubles(const double source[16], QelMatrix* out) {
    for (int i = 0; i < 16; ++i)
        (*out)[i] = static_cast<float>(source[i]);
}

void QelMatrixToDoubles(const QelMatrix& source, double out[16]) {
    for (int i = 0; i < 16; ++i)
        out[i] = source[i];
}

void QelMatrixTranspose(const QelMatrix& source, QelMatrix* out) {
    const QelMatrix m = source;
    for (int i = 0; i < 4; ++i) {
        for (int j = 0; j < 4; ++j)
            (*out)[4 * i + j] = m[4 * j + i];
    }
}

void QelMatrixGetColumn(const QelMatrix& m, float4* out, int column) {
    *out = _mm_loadu_ps(m.m + 4 * column);
}

bool QelMatrixIsFinite(const QelMatrix& m) {
    return std::all_of(m.m, m.m + 16, [](float element) { return std::isfinite(element); });
}

bool QelMatrixIsIdentity(const QelMatrix& m) { return NearlyEqual(m, kQelIdentity, 4, 4); }

bool QelMatrixIsIdentity3x3(const QelMatrix& m) { return NearlyEqual(m, kQelIdentity, 3, 3); }

bool QelMatrixIsZero(const QelMatrix& m) { return NearlyEqual(m, QelMatrix{}, 4, 4); }

float QelMatrixDistanceSquared(const QelMatrix& a, const QelMatrix& b) {
    float sum = 0;
    for (int i = 0; i < 16; ++i)
        sum += (a[i] - b[i]) * (a[i] - b[i]);
    return sum;
}

void QelMatrixPrint(const QelMatrix& m) {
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

void QelMatrixApplyScale(const QelMatrix& m, const QelVector3& scale, QelMatrix* out) {
    const QelVector3 s = scale;
    *out = m;
    for (int column = 0; column < 16; column += 4) {
        for (int axis = 0; axis < 3; ++axis)
            (*out)[column + axis] *= s[axis];
    }
}

void QelMatrixApplyTranslation(const QelMatrix& m, const QelVector3& t, QelMatrix* out) {
    QelMatrix translation;
    QelMatrixMakeTranslation(t, &translation);
    QelMatrixMultiply(m, translation, out);
}

void QelMatrixScaleElements(const QelMatrix& m, float s, QelMatrix* out) {
    for (int i = 0; i < 16; ++i)
        (*out)[i] = m[i] * s;
}

void QelMatrixRotationX(QelMatrix* out, float radians) {
    const float c = std::cos(radians), s = std::sin(radians);
    *out = {{1, 0, 0, 0, 0, c, s, 0, 0, -s, c, 0, 0, 0, 0, 1}};
}

void QelMatrixRotationY(QelMatrix* out, float radians) {
    const float c = std::cos(radians), s = std::sin(radians);
    *out = {{c, 0, -s, 0, 0, 1, 0, 0, s, 0, c, 0, 0, 0, 0, 1}};
}

void QelMatrixRotationZ(QelMatrix* out, float radians) {
    const float c = std::cos(radians), s = std::sin(radians);
    *out = {{c, s, 0, 0, -s, c, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}};
}

void QelMatrixRotationXYZ(const QelVector3& radians, QelMatrix* out) {
    QelMatrix x, y, z;
    QelMatrixRotationX(&x, radians.x);
    QelMatrixRotationY(&y, radians.y);
    QelMatrixRotationZ(&z, radians.z);
    QelMatrixMultiplyList(out, z, y, x);
}

void QelMatrixFromAngles(const QelVector3& radians, QelMatrix* out) {
    QelMatrixRotationXYZ({radians.x, 0, radians.z}, out);
}

void QelMatrixFromAxisAngle(const QelVector4& axisAndAngle, QelMatrix* out) {
    const double ax = axisAndAngle.x, ay = axisAndAngle.y, az = axisAndAngle.z;
    const double length = std::sqrt(ax * ax + ay * ay + az * az);
    const float x = length == 0 ? 0 : static_cast<float>(ax / length);
    const float y = length == 0 ? 0 : static_cast<float>(ay / length);
    const float z = length == 0 ? 1 : static_cast<float>(az / length);
    const float c = std::cos(axisAndAngle.w), s = std::sin(axisAndAngle.w), t = 1 - c;
    *out = {{c + t * x * x, t * x * y + s * z, t * x * z - s * y, 0, //
             t * x * y - s * z, c + t * y * y, t * y * z + s * x, 0, //
             t * x * z + s * y, t * y * z - s * x, c + t * z * z, 0, //
             0, 0, 0, 1}};
}

void QelMatrixScaling(QelMatrix* out, float sx, float sy, float sz) {
    *out = {{sx, 0, 0, 0, 0, sy, 0, 0, 0, 0, sz, 0, 0, 0, 0, 1}};
}

void QelMatrixMakeTranslation(const QelVector3& t, QelMatrix* out) {
    *out = {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, t.x, t.y, t.z, 1}};
}

void QelMatrixTranslate(QelMatrix* m, const QelVector3& t) {
    for (int axis = 0; axis < 3; ++axis)
        (*m)[12 + axis] += t[axis];
}

void QelMatrixClearTranslation(QelMatrix* m) { (*m)[12] = (*m)[13] = (*m)[14] = 0; }

void QelMatrixTranslationPart(const QelMatrix& m, QelMatrix* out) {
    QelMatrixMakeTranslation({m[12], m[13], m[14]}, out);
}

void QelMatrixFromAxes(QelMatrix* out, const QelVector3& x, const QelVector3& y,
                       const QelVector3& z) {
    *out = {{x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, 0, 0, 0, 1}};
}

void QelTransformRect(QelRect* out, const QelMatrix& m, const QelRect& rect) {
    const auto transform = [&m](int32_t x, int32_t y) {
        float4 p;
        QelTransformPoint4(&p, m, {static_cast<float>(x), static_cast<float>(y), 0});
        return p;
    };
    const float4 a = transform(rect.left, rect.top), b = transform(rect.right, rect.bottom);
    *out = {ToPixel(QelRound(std::min(a.y, b.y))), ToPixel(QelRound(std::min(a.x, b.x))),
            ToPixel(QelRound(std::max(a.y, b.y))), ToPixel(QelRound(std::max(a.x, b.x)))};
}

void QelMatrixGetEyeAndTarget(const QelMatrix& m, QelVector3* eye, QelVector3* target) {
    *eye = {m[12], m[13], m[14]};
    QelMatrixTransformPoint(m, {0, 0, -1}, target);
}

QelVector3* QelTransformBoundingBox(QelVector3* centre, QelBoundingBox9* out,
                                    const QelBoundingBox9& box, const QelMatrix& m) {
    QelVector3 low = {1e8f, 1e8f, 1e8f}, high = {-1e8f, -1e8f, -1e8f};
    for (int corner = 0; corner < 8; ++corner) {
        QelVector3 p = {corner & 1 ? box.xMax : box.xMin, corner & 2 ? box.yMax : box.yMin,
                        corner & 4 ? box.zMax : box.zMin};
        QelTransformPointInPlace(m, &p);
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], p[axis]);
            high[axis] = std::max(high[axis], p[axis]);
        }
    }
    for (int axis = 0; axis < 3; ++axis)
        (*centre)[axis] = (low[axis] + high[axis]) * 0.5f;
    *out = {low.x, high.x, centre->x, low.y, high.y, centre->y, low.z, high.z, centre->z};
    return centre;
}
