// Models from OBJ files, as scenes that the engine can work on.
#pragma once

#include <memory>
#include <string>

#include "records/QelScene.h"

struct SceneDeleter {
    void operator()(QelScene* scene) const;
};
using ScenePtr = std::unique_ptr<QelScene, SceneDeleter>;

// One mesh for each object or group of the file, with its materials. Models that lie far from the
// origin, as on a map, are moved there. What was lost on the way, such as faces without three
// corners that exist, is told on the standard error output. Throws std::runtime_error when the file
// can't be read or has no faces.
ScenePtr LoadObjModel(const std::string& path);

// Triangles, normals, edges and all else that the engine makes before it draws. With `unroll`,
// meshes without texture coordinates get some. Throws std::runtime_error when the engine refuses.
void PrepareModel(QelScene* scene, bool unroll);
