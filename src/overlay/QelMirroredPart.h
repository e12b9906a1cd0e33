// Shows a part of the picture the other way round while it lives, so that what is drawn there in
// the usual way comes out mirrored.
#pragma once

#include "records/QelDrawBuffer.h"

class QelMirroredPart {
public:
    explicit QelMirroredPart(const QelRect& part) : fPart(part) { Turn(); }
    ~QelMirroredPart() { Turn(); }
    QelMirroredPart(const QelMirroredPart&) = delete;
    QelMirroredPart& operator=(const QelMirroredPart&) = delete;

private:
    void Turn() const;

    const QelRect fPart;
};
