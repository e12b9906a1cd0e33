// Where the faces of a mesh lie in the texture that a map slot of their material shows.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "math/QelVector.h"
#include "records/QelMesh.h"

struct QelMaterial;
struct QelSceneInput;
struct QelTextureMatProp;

// How a map slot places its texture on the coordinates of a mesh.
class QelMapPlacement {
public:
    QelMapPlacement() = default; // leaves them as they are
    explicit QelMapPlacement(const QelTextureMatProp& map);

    QelVector2 Place(const QelVector2& uv) const {
        return {uv.x * fScale.x + fOffset.x, uv.y * fScale.y + fOffset.y};
    }

private:
    QelVector2 fScale = {1, 1}, fOffset = {0, 0};
};

// The display list's, or the scene's when there is no display list. May be null.
const QelMaterial* QelGetFaceMaterial(const QelSceneInput& scene, int32_t material);

// That of the slot in which the host is painting. Without a material or a slot, coordinates stay.
QelMapPlacement QelGetPaintedPlacement(const QelSceneInput& scene, int32_t material);

// Corner numbers of a face.
using QelFaceTriangle = std::array<uint32_t, 3>;

inline int QelCountTriangles(const QelMeshFace& face) {
    if (face.numTriangles && face.triangleCorners) return int(face.numTriangles);
    return face.numPoints == 3 ? 1 : 0;
}
inline QelFaceTriangle QelGetTriangle(const QelMeshFace& face, int triangle) {
    if (!face.numTriangles || !face.triangleCorners) return {0, 1, 2};
    const uint32_t* corners = face.triangleCorners + 3 * size_t(triangle);
    return {corners[0], corners[1], corners[2]};
}

// The texture coordinates of a triangle. None when the mesh lacks one of them.
using QelTriangleUV = std::array<QelVector2, 3>;
std::optional<QelTriangleUV> QelGetTriangleUV(const QelMesh& mesh, const QelMeshFace& face,
                                              const QelFaceTriangle& corners);

// A texture repeats. By how many whole units to move something so that it doesn't lie beside the
// unit square; it reaches from `least` to `most`.
QelVector2 QelShiftIntoUnitSquare(const QelVector2& least, const QelVector2& most);
// Brings a triangle that lies beside the square into it, in one piece.
QelTriangleUV QelMoveIntoUnitSquare(const QelTriangleUV& triangle);
