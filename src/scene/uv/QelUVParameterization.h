// Gives meshes texture coordinates, so that they can be painted: cuts each mesh into charts, lays
// these flat and packs them into the unit square, one square for each material.
#pragma once

#include "grids/QelGridFrame2D.h"
#include "records/QelScene.h"

// Works only while the marker file kMarkerOldParameterization exists, and else changes nothing.
// `angle`, in radians, is how far the faces of a chart may turn away from the first
// one. Meshes keep the texture coordinates that they have, unless `replace` is set. `onlyMesh` may
// be null: all meshes. Their faces need normals and material ids.
//
// The new coordinates have indices of their own: the meshes no longer have one vertex stream.
// Throws qel_exception without memory; the mesh that was worked on and those after it are then
// unchanged.
void QelComputeOldUVParameterization(QelScene* scene, float angle, bool replace, QelMesh* onlyMesh);

// The same with or without the marker file.
void QelUnrollMeshes(QelScene* scene, float angle, bool replace, QelMesh* onlyMesh);

// Replaces the texture coordinates of all meshes and makes them ready to be drawn again.
void QelSceneParameterizeUVs(QelScene* scene, float angle);

// Gives the meshes one vertex stream again, where they have lost it, and tangents.
void QelSceneCompleteTextureSpace(QelScene* scene);

// Room for every chart of the mesh, wherever on the mesh it starts.
void QelSetUpUVQuadtreeFrame(const QelMesh& mesh, uint32_t maxLevel, GRZ::QelGridFrame2D* frame);
