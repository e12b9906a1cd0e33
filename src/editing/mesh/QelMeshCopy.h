#pragma once

#include "records/QelMesh.h"

// A deep copy, or null without memory. The host's extrusion data isn't copied, so that the copy is
// an ordinary mesh; `warn` reports that. Release it with QelReleaseRecord.
QelMesh* QelCopyMesh(const QelMesh& source, bool warn);

// Copies all that a mesh keeps when its shape changes: name and id, placement and appearance.
void QelMeshCopyIdentity(const QelMesh& source, QelMesh* mesh);
