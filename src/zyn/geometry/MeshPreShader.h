#pragma once

#include <memory>

#include "zyn/ray/PreShader.h"

namespace ZYN {

class TransformedGeometry;
class TriangleMesh;
class VertexRecords;

// Creates the pre-shader that interpolates vertices, for the faces of a mesh with this shader.
// Handles every vertex layout: a missing normal is that of the flat face, a missing tangent frame
// is derived from the normal, and missing colours and texture coordinates keep the hit record's
// values.
// The arguments must outlive it; `placed` is the geometry that hits report. Null without a shader,
// which is reported, or without memory.
std::unique_ptr<PreShader> CreateMeshPreShader(const Shader* shader, const TriangleMesh& source,
                                               const VertexRecords& vertices,
                                               const TransformedGeometry& placed);

} // namespace ZYN
