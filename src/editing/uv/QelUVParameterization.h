// Creates texture coordinates, so that meshes can be painted: divides each mesh into charts,
// flattens them and packs them into the unit square, one square per material.
#pragma once

#include "grids/QelGridFrame2D.h"
#include "records/QelScene.h"

// Only works while the marker file kMarkerOldParameterization exists; otherwise nothing changes.
// `angle`, in radians, is how far the faces of a chart may turn away from the first one. Meshes
// keep existing texture coordinates unless `replace` is set. `onlyMesh` may be null: all meshes.
// Their faces need normals and material ids.
//
// The new coordinates have their own indices: the meshes no longer have a single vertex stream.
// Throws qel_exception without memory; the current mesh and those after it are unchanged then.
void QelComputeOldUVParameterization(QelScene* scene, float angle, bool replace, QelMesh* onlyMesh);

// The same, regardless of the marker file.
void QelUnrollMeshes(QelScene* scene, float angle, bool replace, QelMesh* onlyMesh);

// Replaces the texture coordinates of all meshes and prepares them for drawing again.
void QelSceneParameterizeUVs(QelScene* scene, float angle);

// Merges the vertex streams of meshes that need it, and creates tangents.
void QelSceneCompleteTextureSpace(QelScene* scene);

// Makes room for every chart of the mesh, wherever it starts.
void QelSetUpUVQuadtreeFrame(const QelMesh& mesh, uint32_t maxLevel, GRZ::QelGridFrame2D* frame);
