// The matrices that convert between millimetres and the unit of the host's document.
// For clients; nothing in the library calls it.
#pragma once

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelDocumentScaleRecord.h"

class QelDocumentScale {
public:
    // Pixels need the density. A scale of zero is refused with an assertion, and the matrices stay
    // the identity.
    void Set(const QelDocumentScaleRecord& record, const double* pixelsPerMillimetre);

    // Also scales the axes; call it after Set(). An axis of zero has a zero in the inverse.
    void SetAxisScale(const QelVector3& diagonal);

    const QelDocumentScaleRecord& Record() const { return fRecord; }
    const QelSSEMatrix& ScaleMatrix() const { return fScaleMatrix; }
    const QelSSEMatrix& InverseScaleMatrix() const { return fInverseScaleMatrix; }
    const QelSSEMatrix& AxisScaleMatrix() const { return fAxisScaleMatrix; }
    const QelSSEMatrix& InverseAxisScaleMatrix() const { return fInverseAxisScaleMatrix; }

private:
    QelDocumentScaleRecord fRecord = {};
    QelSSEMatrix fScaleMatrix = QelSSEMatrix::Identity();
    QelSSEMatrix fInverseScaleMatrix = QelSSEMatrix::Identity();
    QelSSEMatrix fAxisScaleMatrix = QelSSEMatrix::Identity();
    QelSSEMatrix fInverseAxisScaleMatrix = QelSSEMatrix::Identity();
};
