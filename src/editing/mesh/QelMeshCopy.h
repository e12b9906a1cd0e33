#pragma once

#include "records/QelMesh.h"

// A deep copy, or null without memory. The host's extrusion data isn't copied, so that the copy is
// an ordinary mesh; `warn` reports that. Release it with QelReleaseRecord.
QelMesh* QelCopyMesh(const QelMesh& source, bool warn);
