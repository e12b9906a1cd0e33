#pragma once

#include "records/QelMesh.h"

// Gives a mesh without normals some: rounded where its faces meet at less than `degrees`, with an
// edge elsewhere.
void AddCreaseNormals(QelMesh* mesh, float degrees);
