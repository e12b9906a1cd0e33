/*
 * Splits an affine matrix into translation, sign, rotation and a stretch along turned axes, and
 * inverts such a set without building a matrix. DecomposeAffine runs the chain: DecomposePolar
 * separates an orthogonal factor from a symmetric stretch, DecomposeSpectral finds the axes and
 * factors of that stretch, and Snuggle renames or turns those axes so that their rotation becomes
 * small. Matrices are read by rows here, with the translation in elements 3, 7 and 11. Quaternions
 * keep w last, and the same type also carries the translation and the stretch factors.
 */
#include "math/matrix/QelPolarDecomposition.h"

#include <cmath>
#include <utility>

#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"

namespace {

constexpr float kTolerance = 1e-6f;
constexpr int kMostSteps = 50; // convergence is quadratic; this only stops a step that oscillates
constexpr int kMostSweeps = 20;
constexpr float kRootHalf = 0.70710677f;
// Applying it twice gives the third axis, which the Jacobi rotations use to find the pair beside
// an axis.
constexpr int kNextAxis[3] = {1, 2, 0};

enum Axis { X, Y, Z, W, kNoAxis = -1 };

// The upper 3x3 part, by rows.
struct Matrix3 {
    QelVector3 rows[3];

    QelVector3& operator[](int row) { return rows[row]; }
    const QelVector3& operator[](int row) const { return rows[row]; }
};

constexpr Matrix3 kIdentity3 = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

Matrix3 Upper3x3(const QelMatrix& m) {
    return {{{m[0], m[1], m[2]}, {m[4], m[5], m[6]}, {m[8], m[9], m[10]}}};
}

QelMatrix Padded(const Matrix3& m) {
    QelMatrix out = kQelIdentity;
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j)
            out[4 * i + j] = m[i][j];
    }
    return out;
}

Matrix3 Transposed(const Matrix3& m) {
    Matrix3 out;
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j)
            out[i][j] = m[j][i];
    }
    return out;
}

Matrix3 operator*(const Matrix3& a, const Matrix3& b) {
    Matrix3 out;
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) {
            out[i][j] = a[i][0] * b[0][j] + a[i][1] * b[1][j] + a[i][2] * b[2][j];
        }
    }
    return out;
}

// The cofactors, which are the determinant times the inverse transpose. They exist for singular
// matrices too, and the dot product of a row with its counterpart in m is the determinant.
Matrix3 AdjointTranspose(const Matrix3& m) {
    return {{Cross(m[1], m[2]), Cross(m[2], m[0]), Cross(m[0], m[1])}};
}

// The largest row sum of magnitudes.
float LargestRow(const Matrix3& m) {
    float largest = 0;
    for (const QelVector3& row : m.rows) {
        const float sum = std::fabs(row.x) + std::fabs(row.y) + std::fabs(row.z);
        if (sum > largest) largest = sum;
    }
    return largest;
}

// The largest column sum of magnitudes.
float LargestColumn(const Matrix3& m) { return LargestRow(Transposed(m)); }

// The column of the element with the largest magnitude, or -1 if all are 0.
int FindMaxColumn(const Matrix3& m) {
    float largest = 0;
    int column = -1;
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) {
            const float magnitude = std::fabs(m[i][j]);
            if (magnitude > largest) largest = magnitude, column = j;
        }
    }
    return column;
}

// The Householder vector whose reflection turns v onto the z axis.
QelVector3 Reflector(const QelVector3& v) {
    const float length = Length(v);
    // Adding the length with the sign of v.z avoids cancellation, so v lands on the opposite side:
    // (3, 0, 4) gives u along (3, 0, 9) and is reflected to (0, 0, -5). v must not be 0.
    const QelVector3 u = {v.x, v.y, v.z + (v.z < 0 ? -length : length)};
    // With a squared length of 2, reflecting is just row -= Dot(u, row) * u.
    return std::sqrt(2 / Dot(u, u)) * u;
}

void ReflectRows(Matrix3* m, const QelVector3& u) {
    for (QelVector3& row : m->rows)
        row -= Dot(u, row) * u;
}

void ReflectColumns(Matrix3* m, const QelVector3& u) {
    Matrix3 columns = Transposed(*m);
    ReflectRows(&columns, u);
    *m = Transposed(columns);
}

QelVector3 Column(const Matrix3& m, int column) {
    return {m[0][column], m[1][column], m[2][column]};
}

// The orthogonal factor of a matrix of rank 1 or 0. Free signs are chosen so that it is a rotation,
// since only rotations are quaternions.
Matrix3 PolarRank1(Matrix3 m) {
    Matrix3 q = kIdentity3;
    const int column = FindMaxColumn(m);
    if (column < 0) return q;
    const QelVector3 h1 = Reflector(Column(m, column));
    ReflectColumns(&m, h1);
    const QelVector3 h2 = Reflector(m[2]);
    ReflectRows(&m, h2);
    // After the reflections m[2][2] is the one element left, and q takes its sign. Negating
    // q[0][0] as well keeps the determinant of q at 1.
    if (m[2][2] < 0) q[0][0] = q[2][2] = -1;
    // A reflection is its own inverse, so applying both again takes q back to the original axes.
    ReflectColumns(&q, h1);
    ReflectRows(&q, h2);
    return q;
}

// The orthogonal factor of a singular matrix. Two reflections reduce it to a 2x2 problem.
Matrix3 PolarRank2(Matrix3 m, const Matrix3& adjointTranspose) {
    const int column = FindMaxColumn(adjointTranspose);
    if (column < 0) return PolarRank1(m);
    // For rank 2 the columns of the cofactors are perpendicular to the columns of m. Turning one
    // onto z clears the third row of m, and the second reflection clears the third column in the
    // same way.
    const QelVector3 h1 = Reflector(Column(adjointTranspose, column));
    ReflectColumns(&m, h1);
    const QelVector3 h2 = Reflector(Cross(m[0], m[1]));
    ReflectRows(&m, h2);

    const float w = m[0][0], x = m[0][1], y = m[1][0], z = m[1][1];
    // The sign of the 2x2 determinant tells a rotation from a reflection. For w = 0, x = -2, y =
    // 2, z = 0 it is 4, and c = 0, s = 4 normalize to a quarter turn. A reflection gets -1 in the
    // corner, which makes the 3x3 result a rotation again.
    const bool rotates = w * z > x * y;
    float c = rotates ? z + w : z - w;
    float s = rotates ? y - x : y + x;
    const float length = std::sqrt(c * c + s * s);
    c /= length;
    s /= length;
    Matrix3 q = rotates ? Matrix3{{{c, -s, 0}, {s, c, 0}, {0, 0, 1}}}
                        : Matrix3{{{-c, s, 0}, {s, c, 0}, {0, 0, -1}}};
    ReflectColumns(&q, h1);
    ReflectRows(&q, h2);
    return q;
}

QelHQuat Conjugate(const QelHQuat& q) { return {-q.x, -q.y, -q.z, q.w}; }

// The Hamilton product.
QelHQuat operator*(const QelHQuat& a, const QelHQuat& b) {
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
            a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
            a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x,
            a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

QelHQuat ToHQuat(const QelMatrix& m) {
    const QelQuat q = ToQuat(m);
    return {q.x, q.y, q.z, q.w};
}

// Quarter turns about x or y that bring the other axis to z.
constexpr QelHQuat kXToZ = {0, kRootHalf, 0, kRootHalf};
constexpr QelHQuat kYToZ = {kRootHalf, 0, 0, kRootHalf};
constexpr QelHQuat kIdentityQuat = {0, 0, 0, 1};

// (x, y, z) -> (z, x, y), or (y, z, x) when `forward`.
void Cycle(float k[3], bool forward) {
    const float x = k[0], y = k[1], z = k[2];
    k[0] = forward ? y : z;
    k[1] = forward ? z : x;
    k[2] = forward ? x : y;
}

// Two or all three factors are equal, so the stretch may turn freely about the third axis.
QelHQuat SnuggleAround(Axis turn, QelHQuat q, float k[3]) {
    QelHQuat toZ = kIdentityQuat;
    if (turn == X) {
        toZ = kXToZ;
        std::swap(k[X], k[Z]);
    } else if (turn == Y) {
        toZ = kYToZ;
        std::swap(k[Y], k[Z]);
    }
    q = Conjugate(q * toZ);

    double magnitudes[3] = {double{q.z} * q.z + double{q.w} * q.w - 0.5,
                            double{q.x} * q.z - double{q.y} * q.w,
                            double{q.y} * q.z + double{q.x} * q.w};
    bool negative[3];
    for (int i = 0; i < 3; ++i) {
        negative[i] = magnitudes[i] < 0;
        magnitudes[i] = std::fabs(magnitudes[i]);
    }
    int win;
    // Picks which axis, and through `negative` which direction of it, comes closest to z. The
    // factors are then cycled to follow that choice.
    if (magnitudes[0] > magnitudes[1]) {
        win = magnitudes[0] > magnitudes[2] ? 0 : 2;
    } else {
        win = magnitudes[1] > magnitudes[2] ? 1 : 2;
    }
    static constexpr QelHQuat kTurns[3][2] = {
        {kIdentityQuat, {1, 0, 0, 0}},
        {{0.5f, 0.5f, 0.5f, 0.5f}, {0.5f, 0.5f, -0.5f, -0.5f}},
        {{0.5f, 0.5f, 0.5f, -0.5f}, {-0.5f, 0.5f, -0.5f, -0.5f}},
    };
    QelHQuat p = kTurns[win][negative[win]];
    if (win > 0) Cycle(k, win == 2);

    const QelHQuat qp = q * p;
    // The winner is at least 0, so t is at least sqrt(0.5) and can't be a zero divisor. The turn
    // built from it about z uses the free angle to cancel what qp still turns about z.
    const double t = std::sqrt(magnitudes[win] + 0.5);
    p = p * QelHQuat{0, 0, static_cast<float>(-qp.z / t), static_cast<float>(qp.w / t)};
    return toZ * Conjugate(p);
}

// All factors differ, which leaves the 24 rotations that exchange axes. The largest components of q
// give the closest one.
QelHQuat SnuggleAxes(const QelHQuat& quat, float k[3]) {
    const float q[4] = {quat.x, quat.y, quat.z, quat.w};
    float a[4], sign[4];
    bool odd = false;
    for (int i = 0; i < 4; ++i) {
        a[i] = std::fabs(q[i]);
        sign[i] = q[i] < 0 ? -1.0f : 1.0f;
        odd ^= q[i] < 0;
    }

    // Finds the indices of the largest (hi) and second largest (lo) magnitude; ^ 1 gives the
    // partner within a pair. For 0.1, 0.9, 0.3, 0.2 the pairs give lo = 1 and hi = 2, which are
    // then swapped.
    int lo = a[0] > a[1] ? 0 : 1;
    int hi = a[2] > a[3] ? 2 : 3;
    if (a[lo] > a[hi]) {
        if (a[lo ^ 1] > a[hi]) {
            hi = lo;
            lo ^= 1;
        } else {
            std::swap(hi, lo);
        }
    } else if (a[hi ^ 1] > a[lo]) {
        lo = hi ^ 1;
    }

    // These are the dot products of q with the nearest candidate of each kind: four components of
    // 0.5, two of sqrt(0.5), or a single 1. The largest marks the closest rotation. The identity
    // gives 0.5, 0.71 and 1, so the factors stay in place.
    const double all = (a[0] + a[1] + a[2] + a[3]) * 0.5;
    const double two = (a[hi] + a[lo]) * kRootHalf;
    const double big = a[hi];
    float p[4] = {};
    if (all > two && all > big) {
        for (int i = 0; i < 4; ++i)
            p[i] = sign[i] * 0.5f;
        Cycle(k, odd);
    } else if (all <= two && two > big) {
        p[hi] = sign[hi] * kRootHalf;
        p[lo] = sign[lo] * kRootHalf;
        if (lo > hi) std::swap(hi, lo);
        // With w among the two, p is a quarter turn about the other axis and exchanges the
        // remaining pair: lo = Z gives hi = X and lo = Y. Without w it is half a turn that
        // exchanges hi and lo themselves.
        if (hi == W) {
            hi = kNextAxis[lo];
            lo = 3 - hi - lo;
        }
        std::swap(k[hi], k[lo]);
    } else {
        p[hi] = sign[hi];
    }
    return {-p[0], -p[1], -p[2], p[3]};
}

} // namespace

QelPolarParts DecomposePolar(const QelMatrix& m) {
    // Newton's iteration to the closest orthogonal matrix, scaled to converge faster.
    const Matrix3 original = Upper3x3(m);
    Matrix3 current = Transposed(original);
    float one = LargestColumn(current), inf = LargestRow(current);
    float determinant = 0;
    for (int step = 0; step < kMostSteps; ++step) {
        const Matrix3 adjoint = AdjointTranspose(current);
        // Later steps work on an iterate, so just the sign of this value, or its being 0, says
        // something about m.
        determinant = Dot(current[0], adjoint[0]);
        if (determinant == 0) {
            current = PolarRank2(current, adjoint);
            break;
        }
        const float adjointNorms = LargestColumn(adjoint) * LargestRow(adjoint);
        // Balances the matrix against its inverse. For twice the identity gamma is 0.5, so g1 =
        // 0.25 and g2 = 0.125, and the first step already gives 0.25 * 2 + 0.125 * 4 = 1.
        const float gamma =
            std::sqrt(std::sqrt(adjointNorms / (one * inf)) / std::fabs(determinant));
        const float g1 = gamma * 0.5f, g2 = 0.5f / (gamma * determinant);
        Matrix3 change;
        for (int i = 0; i < 3; ++i) {
            const QelVector3 before = current[i];
            current[i] = g1 * before + g2 * adjoint[i];
            change[i] = before - current[i];
        }
        one = LargestColumn(current);
        inf = LargestRow(current);
        // The negated comparison ends the loop on NaN as well.
        if (!(LargestColumn(change) > one * kTolerance)) break;
    }

    // Rounding leaves the product slightly asymmetric. DecomposeSpectral reads one element of each
    // mirrored pair, so they are averaged here.
    Matrix3 stretch = current * original;
    for (int i = 0; i < 3; ++i) {
        for (int j = i; j < 3; ++j) {
            stretch[i][j] = stretch[j][i] = 0.5f * (stretch[i][j] + stretch[j][i]);
        }
    }
    return {Padded(Transposed(current)), Padded(stretch), determinant};
}

QelSpectralParts DecomposeSpectral(const QelMatrix& s) {
    // Cyclic Jacobi rotations. Off-diagonal elements are named after the missing axis.
    double diagonal[3] = {s[0], s[5], s[10]};
    double off[3] = {s[6], s[8], s[1]};
    QelMatrix vectors = kQelIdentity;
    for (int sweep = 0; sweep < kMostSweeps; ++sweep) {
        const float left = static_cast<float>(std::fabs(off[X])) +
                           static_cast<float>(std::fabs(off[Y])) +
                           static_cast<float>(std::fabs(off[Z]));
        if (left == 0) break;
        for (int i = Z; i >= X; --i) {
            if (off[i] == 0) continue;
            const int p = kNextAxis[i], q = kNextAxis[p];
            const double h = diagonal[q] - diagonal[p];
            double t;
            // When the element is negligible beside h, the tangent is simply their quotient, and a
            // huge theta needn't be squared.
            if (std::fabs(h) + 100 * std::fabs(off[i]) == std::fabs(h)) {
                t = off[i] / h;
            } else {
                const double theta = 0.5 * h / off[i];
                // The smaller of the two possible tangents, which keeps the turn within 45
                // degrees. Diagonals 2 and 2 with 1 beside them give theta = 0 and t = 1, and the
                // diagonals become 1 and 3.
                t = 1 / (std::fabs(theta) + std::sqrt(theta * theta + 1));
                if (theta < 0) t = -t;
            }
            const double c = 1 / std::sqrt(t * t + 1), sine = t * c, tau = sine / (c + 1);
            const double moved = t * off[i];
            off[i] = 0;
            diagonal[p] -= moved;
            diagonal[q] += moved;
            // Saved because off[q] changes before off[p] is worked out from it.
            const double offQ = off[q];
            off[q] -= sine * (off[p] + tau * offQ);
            off[p] += sine * (offQ - tau * off[p]);
            for (int row = 0; row < 12; row += 4) {
                const double a = vectors[row + p], b = vectors[row + q];
                vectors[row + p] = static_cast<float>(a - sine * (b + tau * a));
                vectors[row + q] = static_cast<float>(b + sine * (a - tau * b));
            }
        }
    }
    return {{static_cast<float>(diagonal[X]), static_cast<float>(diagonal[Y]),
             static_cast<float>(diagonal[Z]), 1},
            vectors};
}

QelSnuggled Snuggle(const QelHQuat& q, const QelHQuat& k) {
    // A uniform stretch has no axes of its own, so the conjugate cancels q completely.
    if (k.x == k.y && k.x == k.z) return {Conjugate(q), k};
    Axis turn = kNoAxis;
    if (k.x == k.y) {
        turn = Z;
    } else if (k.x == k.z) {
        turn = Y;
    } else if (k.y == k.z) {
        turn = X;
    }
    float factors[3] = {k.x, k.y, k.z};
    const QelHQuat p = turn == kNoAxis ? SnuggleAxes(q, factors) : SnuggleAround(turn, q, factors);
    return {p, {factors[X], factors[Y], factors[Z], k.w}};
}

QelAffineParts DecomposeAffine(const QelMatrix& a) {
    QelPolarParts polar = DecomposePolar(a);
    const bool mirrored = polar.determinant < 0;
    // Negating a 3x3 matrix flips the sign of its determinant, so q becomes a rotation that a
    // quaternion can hold. The sign is kept in the last part.
    if (mirrored) {
        for (int row = 0; row < 12; row += 4) {
            for (int column = 0; column < 3; ++column)
                polar.q[row + column] = -polar.q[row + column];
        }
    }
    const QelSpectralParts stretch = DecomposeSpectral(polar.s);
    const QelHQuat u = ToHQuat(stretch.u);
    const QelSnuggled snuggled = Snuggle(u, stretch.k);
    return {{a[3], a[7], a[11], 0},
            ToHQuat(polar.q),
            u * snuggled.p,
            snuggled.k,
            mirrored ? -1.0f : 1.0f};
}

// The inverse has the same form, with q conjugated and the stretch axes seen after the rotation,
// hence parts.q * parts.u. The sign is its own inverse.
QelAffineParts Inverse(const QelAffineParts& parts) {
    // A factor of 0 has no inverse and stays 0, so the result remains finite.
    const auto inverted = [](float factor) { return factor == 0 ? 0 : 1 / factor; };
    const auto turned = [](const QelHQuat& by, const QelHQuat& v) {
        return by * v * Conjugate(by);
    };

    QelAffineParts result;
    result.f = parts.f;
    result.q = Conjugate(parts.q);
    result.u = parts.q * parts.u;
    result.k = {inverted(parts.k.x), inverted(parts.k.y), inverted(parts.k.z), parts.k.w};

    // The negated translation goes through the inverted linear part: into the stretch axes, times
    // the inverted factors, then back out through the rotation. Without turns, factors of 2 and a
    // translation of (4, 0, 0) give (-2, 0, 0). It needs result.q, result.u and result.k to be set
    // already.
    QelHQuat t = turned(Conjugate(result.u), {-parts.t.x, -parts.t.y, -parts.t.z, 0});
    t = {result.k.x * t.x, result.k.y * t.y, result.k.z * t.z, 0};
    t = turned(result.q * result.u, t);
    const float sign = parts.f > 0 ? 1.0f : -1.0f;
    result.t = {sign * t.x, sign * t.y, sign * t.z, 0};
    return result;
}
