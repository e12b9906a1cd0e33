#pragma once

#include "records/QelMesh.h"

// A deep copy, or null without memory. The host's extrusion data stays with the source: the copy is
// an ordinary mesh, and `warn` reports that. Release with QelReleaseRecord.
QelMesh* QelCopyMesh(const QelMesh& source, bool warn);
