// Surfaces that are made by code or come from a file: what the sample scenes consist of.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "records/QelTypes.h"

struct Shape {
    std::vector<QelVector3> positions;
    std::vector<QelVector3> normals;
    std::vector<QelVector3> tangents;  // where u grows
    std::vector<QelVector3> binormals; // where v grows
    std::vector<QelVector2> texCoords;
    std::vector<uint32_t> triangles; // three corners each
};

// Gives the point for u and v from 0 to 1.
using Surface = std::function<QelVector3(float u, float v)>;

// A grid of cells. One looks at its front when u runs to the right and v runs up.
Shape MakeSurface(const Surface& surface, int across, int up);

Shape MakeBall(float radius);
Shape MakeFloor(float size);           // at height 0
Shape MakeBox(const QelVector3& size); // stands on height 0
Shape MakeKnot(float size);            // a knotted tube around the origin

// All meshes of an OBJ file, `size` large, standing on height 0 with the origin in their middle.
// Throws std::runtime_error when the file can't be used.
Shape LoadShape(const std::string& path, float size);
