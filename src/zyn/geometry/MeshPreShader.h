#pragma once

#include <memory>

#include "zyn/ray/PreShader.h"

namespace ZYN {

class TransformedGeometry;
class TriangleMesh;
class VertexRecords;

// Makes the pre-shader that interpolates the vertices of the faces of a mesh, for those that have
// this shader. It works for every vertex layout, whatever the shader asks for: a missing normal is
// that of the flat face, a missing tangent frame follows from the normal, and colours and texture
// coordinates that the mesh doesn't carry stay as the hit record holds them.
// The arguments must outlive it; `placed` is the geometry that hits report. Null when there is no
// shader, which is reported, or no memory.
std::unique_ptr<PreShader> CreateMeshPreShader(const Shader* shader, const TriangleMesh& source,
                                               const VertexRecords& vertices,
                                               const TransformedGeometry& placed);

} // namespace ZYN
