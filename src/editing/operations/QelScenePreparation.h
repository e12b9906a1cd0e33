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

// Returns the number of lights that lost their highlight. Does nothing if all meshes are prepared.
// Skips meshes without positions. Throws qel_exception and keeps the work done so far:
// QEL_ERROR_RENDER_ABORTED without a scene, QEL_ERROR_MEMORY, or what a mesh threw.
uint32_t QelPrepareScene(QelScene* scene, const QelScenePreparation& wanted = {});

// A copy as by QelCopyMesh, on request prepared for the scene's materials; null without memory.
// Throws qel_exception with QEL_ERROR_BAD_DATA if the preparation fails.
QelMesh* QelSceneCopyMesh(const QelMesh& mesh, const QelScene& scene, bool warn, bool prepare);
