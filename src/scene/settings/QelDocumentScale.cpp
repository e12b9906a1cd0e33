#include "scene/settings/QelDocumentScale.h"

#include <cmath>

#include "base/QelAssert.h"
#include "math/QelUnits.h"

void QelDocumentScale::Set(const QelDocumentScaleRecord& record,
                           const double* pixelsPerMillimetre) {
    constexpr double kSmallestScale = 1e-12;
    *this = {};
    fRecord = record;
    QEL_ASSERT(record.scale >= kSmallestScale, "The document scale is too small", record.scale);
    if (!(record.scale >= kSmallestScale)) return;

    const double scale =
        QelConvertUnits(record.unit, record.scale, kQelUnitMillimetres, pixelsPerMillimetre);
    const float k = static_cast<float>(scale);
    const float inverse = static_cast<float>(1 / scale);
    fScaleMatrix = QelSSEMatrix::Scaling(k, k, k);
    fInverseScaleMatrix = QelSSEMatrix::Scaling(inverse, inverse, inverse);
}

void QelDocumentScale::SetAxisScale(const QelVector3& diagonal) {
    QelVector3 inverse;
    for (int axis = 0; axis < 3; ++axis) {
        QEL_ASSERT(!QEL_BAD_FLOAT(diagonal[axis]), "Bad Scaling Diagonal!", diagonal[axis]);
        inverse[axis] = std::fabs(diagonal[axis]) > 1e-8f ? 1 / diagonal[axis] : 0;
    }
    fAxisScaleMatrix = fScaleMatrix * QelSSEMatrix::Scaling(diagonal.x, diagonal.y, diagonal.z);
    fInverseAxisScaleMatrix =
        QelSSEMatrix::Scaling(inverse.x, inverse.y, inverse.z) * fInverseScaleMatrix;
}
