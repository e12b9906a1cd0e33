// Keeps the matrices between millimetres and the unit that the host's document is shown in.
#pragma once

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelDocumentScaleRecord.h"

class QelDocumentScale {
public:
    // Pixels need the density. A scale of zero is refused with an assertion: the matrices stay the
    // identity.
    void Set(const QelDocumentScaleRecord& record, const double* pixelsPerMillimetre);

    // Stretches the axes as well; call it after Set(). An axis of zero gets a zero in the inverse.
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
