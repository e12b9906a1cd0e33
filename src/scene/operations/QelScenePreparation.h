// Makes a scene ready to be drawn: every record has a name, every mesh its triangles, normals and
// edges, and every face a material.
#pragma once

#include "records/QelScene.h"
#include "records/engine/QelErrorCode.h"

// Does nothing when all meshes are prepared. Meshes without positions are left out. Lights beyond the first `maxLights` that are
// on are switched off and counted in `switchedOff`, which may be null. `parameterize` completes the
// texture space with its tangents, `triangulate` splits polygons, `merge` unites materials that
// look the same. Stops at the first error and keeps what was done: QEL_ERROR_RENDER_ABORTED without
// a scene, QEL_ERROR_MEMORY, or that of a mesh.
void QelPrepareScene(QelErrorCode* error, QelScene* scene, uint32_t maxLights,
                     uint32_t* switchedOff, bool parameterize, bool triangulate, bool merge);

// A copy as QelCopyMesh makes it, prepared for the scene's materials if that is wanted; null
// without memory. Throws QEL_ERROR_BAD_DATA as an integer when the preparation fails.
QelMesh* QelSceneCopyMesh(const QelMesh& mesh, const QelScene& scene, bool warn, bool prepare);
