// What the host program tells and shows about a prepared model.
#pragma once

#include <string>

#include "records/QelScene.h"

// Counts, areas, texture seams and bounds of all meshes, on the standard output.
void PrintModelReport(QelScene* scene);

// The meshes laid flat by their texture coordinates, one square for each material. Throws
// std::runtime_error when the file can't be written.
void SaveTextureLayout(const QelScene& scene, const std::string& path);
