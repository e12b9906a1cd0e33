// Makes a scene ready to be drawn: every record has a name, every mesh its triangles, normals and
// edges, and every face a material.
#pragma once

#include "records/QelScene.h"

struct QelScenePreparation {
    uint32_t maxLights = 0xFFFFFFFF; // lights beyond these that have a highlight lose it
    bool parameterize = true;        // completes the texture space with its tangents
    bool triangulate = true;         // cuts polygons anew, also those that bring their triangles
    bool merge = true;               // unites materials that look the same
};

// Returns the number of lights that lost their highlight. Does nothing when all meshes are
// prepared. Meshes without positions are left out. Throws qel_exception and keeps what was done
// until then: QEL_ERROR_RENDER_ABORTED without a scene, QEL_ERROR_MEMORY, or what a mesh threw.
uint32_t QelPrepareScene(QelScene* scene, const QelScenePreparation& wanted = {});

// A copy as QelCopyMesh makes it, prepared for the scene's materials if that is wanted; null
// without memory. Throws qel_exception with QEL_ERROR_BAD_DATA when the preparation fails.
QelMesh* QelSceneCopyMesh(const QelMesh& mesh, const QelScene& scene, bool warn, bool prepare);
