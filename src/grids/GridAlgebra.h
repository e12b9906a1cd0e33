// Arithmetic on the vectors of the grid library: QelVector2, QelVector3 and QelDoubleVector3. The
// output may be among the inputs, and is returned. For 3x3 matrices see QelMatrix3x3.h.
#pragma once

#include "math/matrix/QelSSEMatrixInvert.h"
#include "records/QelTypes.h"

struct QelDoubleVector3 {
    double x, y, z;

    double& operator[](int axis) { return (&x)[axis]; }
    const double& operator[](int axis) const { return (&x)[axis]; }
};

namespace GRZ {

template <typename Vector>
using ComponentOf = decltype(Vector::x);
template <typename Vector>
constexpr int kComponents = sizeof(Vector) / sizeof(ComponentOf<Vector>);

// out = { f(0), f(1), ... }
template <typename Vector, typename Function>
Vector* ForEachAxis(Vector* out, Function f) {
    for (int axis = 0; axis < kComponents<Vector>; ++axis)
        (*out)[axis] = f(axis);
    return out;
}

template <typename Vector>
Vector* Add(Vector* out, const Vector& a, const Vector& b) {
    return ForEachAxis(out, [&](int axis) { return a[axis] + b[axis]; });
}
template <typename Vector>
Vector* Subtract(Vector* out, const Vector& a, const Vector& b) {
    return ForEachAxis(out, [&](int axis) { return a[axis] - b[axis]; });
}
template <typename Vector>
Vector* Scale(Vector* out, ComponentOf<Vector> s, const Vector& v) {
    return ForEachAxis(out, [&](int axis) { return s * v[axis]; });
}
template <typename Vector>
Vector* Divide(Vector* out, const Vector& v, ComponentOf<Vector> s) {
    return ForEachAxis(out, [&](int axis) { return v[axis] / s; });
}

template <typename Vector>
ComponentOf<Vector> Dot(const Vector& a, const Vector& b) {
    ComponentOf<Vector> sum = 0;
    for (int axis = 0; axis < kComponents<Vector>; ++axis)
        sum += a[axis] * b[axis];
    return sum;
}
template <typename Vector>
ComponentOf<Vector> LengthSquared(const Vector& v) {
    return Dot(v, v);
}

// All components alike, one by one, or from an array.
template <typename Vector>
Vector* Fill(Vector* out, ComponentOf<Vector> s) {
    return ForEachAxis(out, [&](int) { return s; });
}
template <typename Vector, typename... Components>
Vector* Set(Vector* out, Components... components) {
    *out = {static_cast<ComponentOf<Vector>>(components)...};
    return out;
}
template <typename Vector>
Vector* Copy(Vector* out, const ComponentOf<Vector> values[]) {
    return ForEachAxis(out, [&](int axis) { return values[axis]; });
}

inline void SetIdentity(QelSSEMatrix* out) { *out = QelSSEMatrix::Identity(); }
// s times the identity: its last element is s as well.
inline void SetScalar(QelSSEMatrix* out, float s) {
    *out = {{{s, 0, 0, 0}, {0, s, 0, 0}, {0, 0, s, 0}, {0, 0, 0, s}}};
}

} // namespace GRZ
