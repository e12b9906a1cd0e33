// Draws the meshes of a widget's model, which the host supplies as a small scene.
#pragma once

#include <cstdint>

#include "math/float4.h"

struct QelDisplayList;
struct QelMesh;

// Sets up a light above the viewer, whatever lights the scene has.
void QelLightWidgetModel();

// The colour of its first face's material; alpha tells how opaque it is.
float4 QelModelColor(const QelDisplayList& model, const QelMesh& mesh);
void QelDrawModelMesh(const QelMesh& mesh, const float4& color);
// Shows the texture as it is, unlit.
void QelDrawModelMesh(const QelMesh& mesh, uint32_t texture);

// Each face in a key of its own, from `firstKey` on.
void QelDrawModelMeshKeys(const QelMesh& mesh, uint32_t firstKey);
