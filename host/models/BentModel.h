#pragma once

#include <string>

#include "records/QelScene.h"

// A picture of the prepared model, bent by a row of bones along its longest side. The meshes keep
// the bones; the scene's box must be measured. Throws std::runtime_error when the engine can't bend
// the model, or the file can't be written.
void SaveBentModel(QelScene* scene, const std::string& path);
