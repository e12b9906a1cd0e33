#include "scene/displaylist/QelDLEdges.h"

#include <algorithm>
#include <cmath>

#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "records/QelMesh.h"
#include "records/QelRenderStyle.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/skin/QelSkinTransformer.h"

namespace {

float4 PositionOf(const QelMesh& mesh, uint32_t vertex, const QelSkinTransformer* pose) {
    float4 position = QelMeshGetVertex4(&mesh, int(vertex));
    if (pose) position = pose->SkinPoint(position, int(vertex));
    position.w = 1;
    return position;
}

float4 NormalOf(const QelMesh& mesh, int32_t face, const QelSkinTransformer* pose) {
    return ToDirection(pose ? pose->GetFaceNormal(face) : mesh.face[face].faceNormal);
}

bool IsFaceShown(const QelMesh& mesh, int32_t face, const QelDLNode* node) {
    return face >= 0 && face < mesh.faces && QelDLIsMeshFaceVisible(mesh, face, node);
}

// Whether one face is turned towards the eye and the other away from it.
bool IsSilhouette(const QelMesh& mesh, const QelMeshEdge& edge, const float4& eye,
                  const QelSkinTransformer* pose) {
    const float4 middle = 0.5f * (PositionOf(mesh, edge.side[0].startVertex, pose) +
                                  PositionOf(mesh, edge.side[0].endVertex, pose));
    const float4 towardsEye = eye - middle * eye.w;
    const auto looksAway = [&](int32_t face) {
        return face >= 0 && face < mesh.faces && Dot3(NormalOf(mesh, face, pose), towardsEye) < 0;
    };
    return looksAway(edge.side[0].face) != looksAway(edge.side[1].face);
}

} // namespace

bool QelDLOutlinesFaces(uint64_t edgeStyle, float creaseAngle) {
    constexpr float kFlattestEdge = 1; // degrees
    return edgeStyle != k3DStylePresetEdges && !(creaseAngle > kFlattestEdge);
}

bool QelDLIsEdgeVisible(const QelMesh& mesh, const QelMeshEdge& edge, const QelEdgeView& view,
                        const QelDLNode* node, const QelSkinTransformer* pose) {
    const QelMeshHalfEdge& first = edge.side[0];
    if (!first.present || !QelMeshHasVertex(mesh, std::max(first.startVertex, first.endVertex)))
        return false;

    bool isShown = false, matches = false, hasOther = false;
    for (const QelMeshHalfEdge& side : edge.side) {
        if (!side.present) continue;
        const bool faceShown = IsFaceShown(mesh, side.face, node);
        isShown |= faceShown;
        const bool match = faceShown && mesh.face[side.face].materialID == view.materialFilter;
        (match ? matches : hasOther) = true;
    }
    const bool filters = view.materialFilter >= 0;
    if (!isShown || (filters && !matches)) return false;
    if (view.creaseAngle == 0) return true;
    if (filters && hasOther) return true; // where the material ends

    if (!edge.side[1].present || IsSilhouette(mesh, edge, view.eye, pose)) return true;
    return view.creaseAngle > 0 && std::cos(QelDegToRad(view.creaseAngle)) >= edge.creaseCosine;
}
