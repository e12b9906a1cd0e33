// Mirrors a part of the picture, and turns it back at the end of the scope. What is drawn there in
// between comes out mirrored.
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
